import { clientBuild, serverBuild } from './build.mjs'
import { fetchPackages, stepsToFinish } from './packages.mjs'
import { findHeadless, hasWebKit, stepsToInstall } from './programs.mjs'
import { runTogether } from './run.mjs'
import { testsAbout } from './tests-about.mjs'

// `npm test -- votes` runs the tests with this word in their path or name.
const words = process.argv.slice(2)
const isAll = words.length === 0
const tests = testsAbout(words, /\.test\.tsx?$/)
const journeys = testsAbout(words, /\.journey\.ts$/)
if (!isAll && tests.length + journeys.length === 0) {
  console.error(`No test has ${words.join(' or ')} in its path or its name`)
  process.exit(1)
}

const lint = ['node_modules/.bin/biome', ['ci', '--colors=off', '.']]
const isCi = Boolean(process.env.CI)
const hasJourneys = isAll || journeys.length > 0
fetchPackages()
const isReady = await runTogether([
  ...stepsToFinish(),
  // Outside of CI, the tests use PostgreSQL and WebKit if they are installed, or run without them.
  ...stepsToInstall({ headlessChromium: hasJourneys, postgres: isCi, webkit: hasJourneys && isCi }),
  ...(isAll ? [lint] : []),
  ['node_modules/.bin/tsc', ['-p', '.']],
  ...(hasJourneys ? [clientBuild, serverBuild] : []),
])
if (!isReady) process.exit(1)
if (hasJourneys && !hasWebKit()) console.log('No WebKit found: the journeys only run in Chromium')
console.log('Running the tests …')
const havePassed = await runTogether([
  ...(isAll || tests.length > 0 ? [['node_modules/.bin/vitest', ['run', ...tests]]] : []),
  ...(hasJourneys ? [['node_modules/.bin/playwright', ['test', ...journeys], { CHROMIUM: findHeadless() }]] : []),
  ...(isAll && isCi ? [['node_modules/.bin/tsx', ['e2e/storm.ts', '--short']]] : []),
])
// If only some tests were chosen, checks the format of the code after them, so that untidy code can be tested, too.
const isTidy = isAll || (await runTogether([lint]))
if (!havePassed || !isTidy) process.exit(1)
