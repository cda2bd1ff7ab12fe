import { isIP } from 'node:net'
import { resolve } from 'node:path'
import { SetupProblem } from './setup-problem.ts'

export interface Settings {
  port: number
  /** Where people open the app, without a slash at its end. */
  publicUrl?: string
  dataDir: string
  /** With the uploads and the secret of all servers that share a database; a server alone keeps them in its data folder. */
  sharedDir?: string
  /** The built app; none in tests and while developing. */
  clientDir?: string
  /** A PostgreSQL that several servers share; without one, the data folder has a database of its own. */
  databaseUrl?: string
  /** The operator's gateway for text messages. */
  smsUrl?: string
  /** Answers in the place of AI users. */
  ai?: ModelService
  /** Writes down what was said. */
  speech?: ModelService
  /** For the voices and pictures of calls that go through this server (UDP). */
  mediaPort?: number
  /** The one under which the world reaches that port, where it is not the machine's own. */
  mediaAddress?: string
  /** Tells browsers how the world sees them, so that two of them find each other. */
  stunUrl?: string
  /** Passes calls on between networks that let nothing else through. */
  turn?: { url: string; secret: string }
  /** Addresses of proxies on other machines, which tell who asks. */
  proxies?: readonly string[]
}

/** A service that speaks the usual interface of language models, at the operator's choice. */
export interface ModelService {
  /** Such as https://models.example.com/v1 */
  url: string
  key: string
  model: string
}

/** An empty one counts as none: that is how container files pass on what nobody has set. */
export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const databaseUrl = env.DATABASE_URL || undefined
  if (databaseUrl && !/^postgres(ql)?:\/\//.test(databaseUrl)) throw new SetupProblem('DATABASE_URL does not begin with postgres://')
  const smsUrl = env.SMS_URL || undefined
  if (smsUrl && !/^https?:\/\/[^/@]+(\/|$)/.test(smsUrl)) throw new SetupProblem('SMS_URL is no address such as https://sms.example.com/send?key=…')
  const publicUrl = env.PUBLIC_URL || undefined
  if (publicUrl && !/^https?:\/\/[^/@]+\/?$/.test(publicUrl)) throw new SetupProblem('PUBLIC_URL is no address such as https://tovrel.example.com')
  const dataDir = resolve(env.DATA_DIR || 'data')
  return {
    port: readPort(env, 'PORT', 3000),
    publicUrl: publicUrl?.replace(/\/$/, ''),
    dataDir,
    sharedDir: resolve(env.SHARED_DIR || dataDir),
    clientDir: resolve('dist/client'),
    databaseUrl,
    smsUrl,
    ai: readService(env, 'AI'),
    speech: readService(env, 'SPEECH'),
    ...readCallSettings(env),
    proxies: env.PROXIES?.split(/[\s,]+/).filter(proxy => proxy !== ''),
  }
}

function readPort(env: NodeJS.ProcessEnv, name: 'PORT' | 'MEDIA_PORT', usual: number): number {
  const port = Number(env[name] || usual)
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new SetupProblem(`${name} is not a port: ${env[name]}`)
  return port
}

function readCallSettings(env: NodeJS.ProcessEnv): Pick<Settings, 'mediaPort' | 'mediaAddress' | 'stunUrl' | 'turn'> {
  const { MEDIA_ADDRESS: mediaAddress, STUN_URL: stunUrl, TURN_URL: url, TURN_SECRET: secret } = env
  if (mediaAddress && !isIP(mediaAddress)) throw new SetupProblem('MEDIA_ADDRESS is no address such as 203.0.113.7')
  if (stunUrl && !/^stuns?:[^/]+$/.test(stunUrl)) throw new SetupProblem('STUN_URL is no address such as stun:stun.example.com:3478')
  if (url && !/^turns?:[^/]+$/.test(url)) throw new SetupProblem('TURN_URL is no address such as turn:turn.example.com:3478')
  if (url && !secret) throw new SetupProblem('TURN_URL needs TURN_SECRET, which that server knows too')
  return { mediaPort: readPort(env, 'MEDIA_PORT', 47000), mediaAddress, stunUrl, turn: url && secret ? { url, secret } : undefined }
}

function readService(env: NodeJS.ProcessEnv, name: 'AI' | 'SPEECH'): ModelService | undefined {
  const url = env[`${name}_URL`]
  if (!url) return undefined
  if (!/^https?:\/\/[^/@]+(\/|$)/.test(url)) throw new SetupProblem(`${name}_URL is no address such as https://models.example.com/v1`)
  const model = env[`${name}_MODEL`] || undefined
  if (!model) throw new SetupProblem(`${name}_URL needs ${name}_MODEL, the name of the model to ask`)
  return { url: url.replace(/\/+$/, ''), key: env[`${name}_KEY`] ?? '', model }
}
