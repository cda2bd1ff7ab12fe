import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pino } from 'pino'
import { openSession } from '#server/core/sessions.ts'
import { createServer } from '#server/server.ts'
import { createUser } from '#server/users/users.ts'
import packageJson from '../package.json' with { type: 'json' }

export interface Account {
  id: string
  imToken: string
}

/** The server as people run it, in a process of its own, on a new database with these many signed-in accounts. */
export class RunningServer {
  private constructor(
    private readonly child: ChildProcess,
    private readonly dataDir: string,
    readonly port: number,
    readonly accounts: readonly Account[],
  ) {}

  static async start(accountCount: number): Promise<RunningServer> {
    const dataDir = mkdtempSync(join(tmpdir(), 'tovrel-bench-'))
    const accounts = await addAccounts(dataDir, accountCount)
    const options = packageJson.scripts.start.split(' ').filter(word => word.startsWith('--'))
    const child = spawn(process.execPath, [...options, 'dist/server/main.js'], {
      env: { ...process.env, PORT: '0', DATA_DIR: dataDir },
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const port = await new Promise<number>((resolve, reject) => {
      child.once('exit', code => reject(new Error(`the server ended with ${code}`)))
      child.stdout.on('data', text => {
        const address = /http:\/\/localhost:(\d+)/.exec(String(text))
        if (address) resolve(Number(address[1]))
      })
    })
    return new RunningServer(child, dataDir, port, accounts)
  }

  get megabytes(): number {
    return Number(execFileSync('ps', ['-o', 'rss=', '-p', String(this.child.pid)], { encoding: 'utf8' })) / 1024
  }

  async stop(): Promise<void> {
    const ended = new Promise(resolve => this.child.once('exit', resolve))
    this.child.kill('SIGTERM')
    await ended
    rmSync(this.dataDir, { recursive: true, force: true })
  }
}

async function addAccounts(dataDir: string, count: number): Promise<Account[]> {
  const server = await createServer({ port: 0, dataDir }, undefined, pino({ level: 'silent' }))
  const accounts = await server.app.db.write(async tx => {
    const accounts: Account[] = []
    for (let number = 0; number < count; number++) {
      const { id } = await createUser(tx, { phone: String(13000000000 + number), passwordHash: '', name: `友${number}` })
      const { imToken } = await openSession(tx, { accountId: id, deviceId: `device of ${id}`, deviceKind: 'web' })
      accounts.push({ id, imToken })
    }
    return accounts
  })
  await server.close()
  return accounts
}
