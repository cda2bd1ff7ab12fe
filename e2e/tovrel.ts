import { type ChildProcess, spawn } from 'node:child_process'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, expect } from '@playwright/test'
import { askServer } from '#server/admin-socket.ts'
import packageJson from '../package.json' with { type: 'json' }
import { optionsOfSeveral } from '../scripts/run.mjs'
import { Person } from './person.ts'

const startWords = packageJson.scripts.start.split(' ')
const options = startWords.filter(word => word.startsWith('--'))
const startEnv = Object.fromEntries(startWords.filter(word => /^[A-Z_]+=/.test(word)).map(word => word.split('=')))
/** Ends the server when its input closes. This happens whenever the test process ends, even after a crash. */
const endWithParent = ['--import', 'data:text/javascript,process.stdin.on("close",()=>process.exit()).resume().unref()']
/** Milliseconds. Even on a busy machine, a server without output for this long has failed. */
const outputTimeout = 120_000

/** A real server with its own data folder. Browsers reach it through a proxy, whose connections tests can cut. */
export class Tovrel {
  readonly dataDir = mkdtempSync(join(tmpdir(), 'tovrel-journey-'))
  private process: ChildProcess | undefined
  private output = ''
  /** The server's own port, without the proxy. */
  port = 0
  private readonly proxySockets = new Set<Socket>()
  private isCut = false
  /** Further environment variables. They apply from the next start on. */
  settings: Record<string, string> = {}
  /** The folder in which the server was built. Change it before a start to run another version. */
  home = process.cwd()
  private readonly proxy: Server = createServer(socket => this.plugIn(socket))

  /**
   * `databaseUrl`: a PostgreSQL that several servers can share. `first`: the first of these servers, in whose data folder all of
   * them keep their shared files.
   */
  constructor(
    readonly databaseUrl?: string,
    private readonly first?: Tovrel,
  ) {}

  async start(): Promise<void> {
    this.output = ''
    const env = {
      ...process.env,
      ...startEnv,
      PORT: '0',
      MEDIA_PORT: '0',
      DATA_DIR: this.dataDir,
      SHARED_DIR: (this.first ?? this).dataDir,
      DATABASE_URL: this.databaseUrl,
      ...this.settings,
    }
    this.process = spawn('node', [...endWithParent, ...(this.databaseUrl ? optionsOfSeveral : options), 'dist/server/main.js'], {
      env,
      cwd: this.home,
    })
    this.process.stdout?.on('data', data => {
      this.output += data
    })
    this.process.stderr?.pipe(process.stderr)
    const [, port] = await this.waitForOutput(() => /http:\/\/localhost:(\d+)/.exec(this.output))
    this.port = Number(port)
    if (!this.proxy.listening) await new Promise<void>(resolve => this.proxy.listen(0, '127.0.0.1', resolve))
  }

  /** Kills the server at once, as a power failure would. */
  async kill(): Promise<void> {
    if (!this.isRunning) return
    const ended = new Promise(resolve => this.process?.once('exit', resolve))
    this.process?.kill('SIGKILL')
    await ended
  }

  private get isRunning(): boolean {
    return this.process?.exitCode === null && this.process.signalCode === null
  }

  /** Warnings and errors that the server has logged since its last start. */
  get loggedErrors(): string[] {
    return this.output.split('\n').filter(line => /^{"level":[456]/.test(line))
  }

  get pid(): number | undefined {
    return this.process?.pid
  }

  get url(): string {
    const address = this.proxy.address()
    return `http://localhost:${typeof address === 'object' ? address?.port : ''}`
  }

  /** Waits for the next code for this phone number. The server prints text messages instead of sending them. Each code is returned once. */
  async code(phone: string): Promise<string> {
    const message = new RegExp(`^\\[SMS\\] ${phone} (\\d+)\\n`, 'm')
    const [text, code = ''] = await this.waitForOutput(() => message.exec(this.output))
    this.output = this.output.replace(text, '')
    return code
  }

  /** Runs a command of the operator. Throws if the server refuses it. */
  async admin(...words: string[]): Promise<string> {
    const answer = await askServer(this.dataDir, words)
    if (answer?.exitCode !== 0) throw new Error(answer?.text)
    return answer.text
  }

  cut(): void {
    this.isCut = true
    for (const cable of this.proxySockets) cable.destroy()
  }

  mend(): void {
    this.isCut = false
  }

  async end(): Promise<void> {
    await this.kill()
    this.cut()
    this.proxy.close()
    rmSync(this.dataDir, { recursive: true, force: true })
  }

  private plugIn(socket: Socket): void {
    if (this.isCut) return void socket.destroy()
    const server = connect(this.port, '127.0.0.1')
    this.join(socket, server)
    this.join(server, socket)
  }

  private join(end: Socket, other: Socket): void {
    this.proxySockets.add(end)
    end.on('error', () => other.destroy())
    end.on('close', () => {
      this.proxySockets.delete(end)
      other.destroy()
    })
    end.pipe(other)
  }

  private async waitForOutput<Found>(look: () => Found | null | undefined): Promise<Found> {
    for (const began = Date.now(); this.isRunning && Date.now() - began < outputTimeout; ) {
      const found = look()
      if (found) return found
      await new Promise(resolve => setTimeout(resolve, 50))
    }
    throw new Error(`${this.isRunning ? 'The server never said it' : 'The server has ended'}:\n${this.output}`)
  }
}

interface Fixtures {
  tovrel: Tovrel
  /** Creates a person with a new phone, on which the app was never opened. */
  person: (phone?: string) => Promise<Person>
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright only accepts a destructuring pattern here
  tovrel: async ({}, use) => {
    const tovrel = new Tovrel()
    try {
      cpSync(process.env.STARTED_DATA ?? '', tovrel.dataDir, { recursive: true })
      await tovrel.start()
      await use(tovrel)
    } finally {
      await tovrel.end()
    }
  },
  person: async ({ browser, tovrel }, use) => {
    let phones = 13900000000
    const stopped: string[] = []
    await use(async phone => {
      const page = await (await browser.newContext()).newPage()
      page.on('console', message => void (/Content Security Policy/.test(message.text()) && stopped.push(message.text())))
      return new Person(page, tovrel, phone ?? String(++phones))
    })
    await Promise.all(browser.contexts().map(phone => phone.close()))
    expect(stopped, 'what the app needs, but its policy forbids').toEqual([])
  },
})
export { expect }
