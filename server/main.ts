import { readSettings } from './core/settings.ts'
import { createServer } from './server.ts'

const settings = readSettings(process.env)
const server = await createServer(settings)
server.app.jobs.start()
await server.http.listen({ port: settings.port, host: '0.0.0.0' })
const address = server.http.server.address()
console.log(`Tovrel is ready: http://localhost:${typeof address === 'object' ? address?.port : settings.port}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void server.close().then(() => process.exit(0)))
}
