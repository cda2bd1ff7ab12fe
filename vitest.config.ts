import { defineConfig } from 'vitest/config'
import { findPostgres } from './scripts/programs.mjs'

const server = { include: ['{server,e2e}/**/*.test.ts'] }
const hasPostgres = process.env.TEST_DATABASE_URL || findPostgres()
if (!hasPostgres) console.log('No PostgreSQL found: the server is only tested on its embedded database')

export default defineConfig({
  // Only tests that hang reach these limits, even on busy machines.
  test: {
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    silent: 'passed-only',
    // Shares loaded modules between test files, because loading them again would take longer than most tests.
    isolate: false,
    setupFiles: ['client/test-setup.ts'],
    projects: [
      { extends: true, test: { name: 'app', include: ['{client,common}/**/*.test.{ts,tsx}'], pool: 'threads' } },
      { extends: true, test: { name: 'server', ...server } },
      ...(hasPostgres ? [{ extends: true as const, test: { name: 'on PostgreSQL', ...server, globalSetup: 'e2e/postgres-for-tests.ts' } }] : []),
    ],
  },
})
