import { buildClient, buildServer } from './build.mjs'
import { installPackages } from './install.mjs'

installPackages()
buildClient()
buildServer()
await import('../dist/server/main.js')
