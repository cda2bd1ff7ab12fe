import { findChromium, installPackages, run } from './install.mjs'

installPackages()
const CHROMIUM = findChromium()
run('node_modules/.bin/biome', ['ci', '--colors=off', '.'])
run('node_modules/.bin/tsc', ['-p', '.'])
run('node_modules/.bin/vitest', ['run'])
run('node_modules/.bin/vite', ['build', '--logLevel', 'warn'])
run('node_modules/.bin/playwright', ['test'], { CHROMIUM })
