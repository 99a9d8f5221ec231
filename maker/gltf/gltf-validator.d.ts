/**
 * Describes to the compiler as much of the validator as `checkModel` needs: bytes go in, linked
 * files come through the callback, messages come out.
 */
declare module 'gltf-validator' {
  interface Message {
    readonly code: string
    readonly message: string
    /** 0 error, 1 warning, 2 information, 3 hint. */
    readonly severity: number
    readonly pointer?: string
  }
  export function validateBytes(
    document: Uint8Array,
    options: { externalResourceFunction: (uri: string) => Promise<Uint8Array> },
  ): Promise<{ readonly issues: { readonly numErrors: number; readonly messages: readonly Message[] } }>
}
