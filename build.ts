import { build } from 'vite'

/** Builds her page, the phone and the desktop. The configurations share code with them, which only this loader reads. */
for (const configFile of ['vite.config.ts', 'host/vite.config.ts', 'host/desktop/vite.config.ts']) {
  await build({ configFile, configLoader: 'native' })
}
