import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: { silent: 'passed-only', include: ['{client,server,common,e2e}/**/*.test.{ts,tsx}'], setupFiles: ['client/test-setup.ts'] },
})
