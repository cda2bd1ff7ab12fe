import { installPackages, run } from './install.mjs'

installPackages()
run('node_modules/.bin/vite', ['build', '--logLevel', 'warn'])
process.argv[1] = 'server/main.ts'
await import('tsx/esm/api').then(tsx => tsx.register())
await import('../server/main.ts')
