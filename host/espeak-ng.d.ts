declare module 'espeak-ng' {
  /** Runs the synthesiser once with these command-line arguments. */
  export default function run(options: {
    arguments: string[]
  }): Promise<{ FS: { readFile(path: string): Uint8Array } }>
}
