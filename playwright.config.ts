import { availableParallelism } from 'node:os'
import { defineConfig } from '@playwright/test'

/** Milliseconds for each step. CI machines may be very slow, and nobody waits for them. */
const timeout = process.env.CI ? 120_000 : 10_000

export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/first-start.ts',
  testMatch: '*.journey.ts',
  // High enough for long tests on busy machines. Each step has its own limit, so the error names the step that hangs.
  timeout: 1_800_000,
  expect: { timeout, toPass: { timeout } },
  // Even small machines run four tests at the same time, because the simulated phones mostly wait.
  workers: Math.max(4, availableParallelism() - 2),
  fullyParallel: true,
  reporter: 'list',
  use: {
    actionTimeout: timeout,
    navigationTimeout: timeout,
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    // The service worker would cache the whole app, which takes longer than most tests. Tests that need it allow it.
    serviceWorkers: 'block',
    hasTouch: true,
    isMobile: true,
    // Turns off animations, because taps on moving elements may miss.
    contextOptions: { reducedMotion: 'reduce' },
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath: process.env.CHROMIUM,
      // Simulates a camera and a microphone, and allows their use. Five frames per second are enough to see that a video is playing.
      args: ['--use-fake-device-for-media-stream=fps=5', '--use-fake-ui-for-media-stream'],
    },
  },
})
