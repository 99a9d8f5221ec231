import { defineConfig } from 'vite'

/** Builds the phone's own screen, which stands around the stage page. */
export default defineConfig({
  root: 'host/phone',
  base: '/',
  build: { outDir: '../../dist/phone', emptyOutDir: true, target: 'es2022' },
})
