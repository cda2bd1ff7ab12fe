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

const options = packageJson.scripts.start.split(' ').filter(word => word.startsWith('--'))
/** Its input closes when this process has ended, in whatever way: then it ends too. */
const endsWithUs = ['--import', 'data:text/javascript,process.stdin.on("close",()=>process.exit()).resume().unref()']
/** Also on a busy machine, only a server that hangs takes this long. */
const speaksWithin = 120_000

/** The whole app as people run it, on a data folder of its own, behind a cable that can be cut. */
export class Tovrel {
  readonly dataDir = mkdtempSync(join(tmpdir(), 'tovrel-journey-'))
  private process: ChildProcess | undefined
  private output = ''
  /** Of the server itself, past the cable. */
  port = 0
  private readonly cables = new Set<Socket>()
  private isCut = false
  /** Beside those that every journey has; they count from the next start. */
  settings: Record<string, string> = {}
  /** Where its program was built; another version stands elsewhere. */
  home = process.cwd()
  private readonly outlet: Server = createServer(socket => this.plugIn(socket))

  /** Several servers share a PostgreSQL and the folder of the first. */
  constructor(
    readonly databaseUrl?: string,
    private readonly first?: Tovrel,
  ) {}

  async start(): Promise<void> {
    this.output = ''
    const env = {
      ...process.env,
      PORT: '0',
      MEDIA_PORT: '0',
      DATA_DIR: this.dataDir,
      SHARED_DIR: (this.first ?? this).dataDir,
      DATABASE_URL: this.databaseUrl,
      ...this.settings,
    }
    this.process = spawn('node', [...endsWithUs, ...(this.databaseUrl ? optionsOfSeveral : options), 'dist/server/main.js'], { env, cwd: this.home })
    this.process.stdout?.on('data', data => {
      this.output += data
    })
    this.process.stderr?.pipe(process.stderr)
    const [, port] = await this.until(() => /http:\/\/localhost:(\d+)/.exec(this.output))
    this.port = Number(port)
    if (!this.outlet.listening) await new Promise<void>(resolve => this.outlet.listen(0, '127.0.0.1', resolve))
  }

  /** Ends it as a power cut would. */
  async kill(): Promise<void> {
    if (!this.isRunning) return
    const ended = new Promise(resolve => this.process?.once('exit', resolve))
    this.process?.kill('SIGKILL')
    await ended
  }

  private get isRunning(): boolean {
    return this.process?.exitCode === null && this.process.signalCode === null
  }

  /** What went wrong since its last start, as it has logged it. */
  get complaints(): string[] {
    return this.output.split('\n').filter(line => /^{"level":[456]/.test(line))
  }

  get pid(): number | undefined {
    return this.process?.pid
  }

  get url(): string {
    const address = this.outlet.address()
    return `http://localhost:${typeof address === 'object' ? address?.port : ''}`
  }

  /** The next code that the stand-in for SMS sends to this phone; each is read once. */
  async code(phone: string): Promise<string> {
    const message = new RegExp(`^\\[SMS\\] ${phone} (\\d+)\\n`, 'm')
    const [text, code = ''] = await this.until(() => message.exec(this.output))
    this.output = this.output.replace(text, '')
    return code
  }

  /** What the operator does on the machine; a refusal fails the journey. */
  async admin(...words: string[]): Promise<string> {
    const answer = await askServer(this.dataDir, words)
    if (answer?.exitCode !== 0) throw new Error(answer?.text)
    return answer.text
  }

  cut(): void {
    this.isCut = true
    for (const cable of this.cables) cable.destroy()
  }

  mend(): void {
    this.isCut = false
  }

  async end(): Promise<void> {
    await this.kill()
    this.cut()
    this.outlet.close()
    rmSync(this.dataDir, { recursive: true, force: true })
  }

  private plugIn(socket: Socket): void {
    if (this.isCut) return void socket.destroy()
    const server = connect(this.port, '127.0.0.1')
    this.join(socket, server)
    this.join(server, socket)
  }

  private join(end: Socket, other: Socket): void {
    this.cables.add(end)
    end.on('error', () => other.destroy())
    end.on('close', () => {
      this.cables.delete(end)
      other.destroy()
    })
    end.pipe(other)
  }

  private async until<Found>(look: () => Found | null | undefined): Promise<Found> {
    for (const began = Date.now(); this.isRunning && Date.now() - began < speaksWithin; ) {
      const found = look()
      if (found) return found
      await new Promise(resolve => setTimeout(resolve, 50))
    }
    throw new Error(`${this.isRunning ? 'The server never said it' : 'The server has ended'}:\n${this.output}`)
  }
}

interface Fixtures {
  tovrel: Tovrel
  /** Somebody with a phone of their own, who has not opened the app yet. */
  person: (phone?: string) => Promise<Person>
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads what a fixture needs from its pattern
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
