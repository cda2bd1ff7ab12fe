import { buildClient, buildServer } from './build.mjs'
import { installPackages } from './packages.mjs'

installPackages()
buildClient()
buildServer()
await import('../dist/server/main.js')
