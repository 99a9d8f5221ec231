import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: { include: ['{src,maker,host,bench}/**/*.test.ts'], environment: 'node' },
})
