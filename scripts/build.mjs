import { run } from './run.mjs'

export const buildClient = () => run('node_modules/.bin/vite', ['build', '--logLevel', 'warn'])
export const buildServer = () => run('node_modules/.bin/vite', ['build', '--config', 'vite.server.config.ts', '--logLevel', 'warn'])
