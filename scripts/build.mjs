import { run } from './run.mjs'

const vite = 'node_modules/.bin/vite'
export const clientBuild = [vite, ['build', '--logLevel', 'warn']]
export const serverBuild = [vite, ['build', '--config', 'vite.server.config.ts', '--logLevel', 'warn']]
export const buildClient = () => run(...clientBuild)
export const buildServer = () => run(...serverBuild)
