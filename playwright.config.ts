import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'

/** Milliseconds for each step. CI machines may be very slow, and nobody waits for them. */
const timeout = process.env.CI ? 120_000 : 10_000

export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/first-start.ts',
  testMatch: '*.journey.ts',
  // Each step has its own limit, and so tells what hangs; how many there are, and how busy the machine is, does not matter.
  timeout: 1_800_000,
  expect: { timeout, toPass: { timeout } },
  // Phones mostly wait for each other, so small machines take four as well.
  workers: Math.max(4, availableParallelism() - 2),
  fullyParallel: true,
  reporter: 'list',
  use: {
    actionTimeout: timeout,
    navigationTimeout: timeout,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    // To keep the whole app for later costs more than most journeys; one that needs it allows it.
    serviceWorkers: 'block',
    hasTouch: true,
    isMobile: true,
    // What slides while it is tapped would be missed now and then, as by people.
    contextOptions: { reducedMotion: 'reduce' },
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath: process.env.CHROMIUM,
      // A camera and a microphone for everybody, who allow them. Few pictures show as well as many that a call goes on.
      args: ['--use-fake-device-for-media-stream=fps=5', '--use-fake-ui-for-media-stream'],
    },
  },
})
