import { listenForCommands } from './admin-socket.ts'
import { readSettings } from './core/settings.ts'
import { addSampleAccounts } from './sample-accounts.ts'
import { createServer } from './server.ts'

const settings = readSettings(process.env)
const server = await createServer(settings)
server.app.jobs.start()
await server.http.listen({ port: settings.port, host: '0.0.0.0' })
const commands = listenForCommands(server)
// Only now is it certain that somebody reads the passwords.
const samples = await addSampleAccounts(server.app)
const address = server.http.server.address()
console.log(`Tovrel is ready: http://localhost:${typeof address === 'object' ? address?.port : settings.port}`)
for (const { name, phone, password } of samples) console.log(`Sign in as ${name}: ${phone}, password ${password}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    commands.close()
    void server.close().then(() => process.exit(0))
  })
}
