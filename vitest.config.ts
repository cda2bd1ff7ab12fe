import { defineConfig } from 'vitest/config'
import { findPostgres } from './scripts/programs.mjs'

const onPostgres = {
  extends: true as const,
  test: { name: 'on PostgreSQL', include: ['{server,e2e}/**/*.test.ts'], globalSetup: 'e2e/postgres-for-tests.ts' },
}
const hasPostgres = process.env.TEST_DATABASE_URL || findPostgres()
if (!hasPostgres) console.log('No PostgreSQL found: the server is only tested on its embedded database')

export default defineConfig({
  // Tests run side by side, also on busy machines: only what hangs takes this long.
  test: {
    testTimeout: 30_000,
    hookTimeout: 30_000,
    silent: 'passed-only',
    setupFiles: ['client/test-setup.ts'],
    projects: [
      { extends: true, test: { name: 'all', include: ['{client,server,common,e2e}/**/*.test.{ts,tsx}'] } },
      ...(hasPostgres ? [onPostgres] : []),
    ],
  },
})
