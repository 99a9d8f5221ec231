import { build } from 'vite'

/** Builds one of the benchmark's own pages, and gives the folder to serve it from. */
export async function buildPage(name: 'bare' | 'yardstick'): Promise<string> {
  const outDir = `dist/${name}`
  await build({
    configFile: false,
    root: `bench/${name}`,
    base: '/page/',
    logLevel: 'error',
    build: { outDir: `../../${outDir}`, emptyOutDir: true, target: 'es2022' },
  })
  return outDir
}
