import { defineConfig } from 'vite'
import { shapeTextures } from '../../vite.shapes'

/** Builds the desktop's window, which draws her itself. */
export default defineConfig({
  root: 'host/desktop',
  base: '/desktop/',
  plugins: [shapeTextures()],
  worker: { format: 'es' },
  build: {
    outDir: process.env.DESKTOP_OUT ?? '../../dist/desktop',
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 2000,
  },
})
