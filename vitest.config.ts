import { defineConfig } from 'vitest/config'

export default defineConfig({
  // Tests run side by side, also on busy machines: only what hangs takes this long.
  test: {
    testTimeout: 30_000,
    silent: 'passed-only',
    include: ['{client,server,common,e2e}/**/*.test.{ts,tsx}'],
    setupFiles: ['client/test-setup.ts'],
  },
})
