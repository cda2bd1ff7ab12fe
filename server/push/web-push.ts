import { createCipheriv, createECDH, createHash, createPrivateKey, type ECDH, hkdfSync, type KeyObject, randomBytes, sign } from 'node:crypto'
import { info } from '#server/common-info/content.ts'

/** What a browser gives to be reached by while the app is closed. */
export interface Subscription {
  endpoint: string
  /** The browser's public key, and a secret that only it and the app know. */
  p256dh: string
  auth: string
}

/** The browser makers' own services. An address anywhere else could be one that only this server can reach. */
const services =
  /^https:\/\/(fcm\.googleapis\.com|updates\.push\.services\.mozilla\.com|[a-z0-9-]+\.push\.apple\.com|[a-z0-9-]+\.notify\.windows\.com)\//
export const isPushService = (endpoint: string): boolean => services.test(endpoint)

const curve = 'prime256v1'
const text = (value: string) => Buffer.from(value, 'base64url')
const derive = (key: Buffer, salt: Buffer, about: (string | Buffer)[], length: number) =>
  Buffer.from(hkdfSync('sha256', key, salt, Buffer.concat(about.map(part => Buffer.from(part))), length))

/** One record that nobody between this server and the browser can read (RFC 8291). */
export function encrypt(message: string, { p256dh, auth }: Pick<Subscription, 'p256dh' | 'auth'>, own = freshKey(), salt = randomBytes(16)): Buffer {
  const shared = own.computeSecret(text(p256dh))
  const key = derive(shared, text(auth), ['WebPush: info\0', text(p256dh), own.getPublicKey()], 32)
  const cipher = createCipheriv(
    'aes-128-gcm',
    derive(key, salt, ['Content-Encoding: aes128gcm\0'], 16),
    derive(key, salt, ['Content-Encoding: nonce\0'], 12),
  )
  const isLastRecord = '\x02'
  const size = Buffer.alloc(4)
  size.writeUInt32BE(4096)
  const publicKey = own.getPublicKey()
  return Buffer.concat([
    salt,
    size,
    Buffer.from([publicKey.length]),
    publicKey,
    cipher.update(message + isLastRecord),
    cipher.final(),
    cipher.getAuthTag(),
  ])
}

function freshKey(): ECDH {
  const key = createECDH(curve)
  key.generateKeys()
  return key
}

/** This server's own: browsers tie their subscriptions to its public half. */
export function pushKeyOf(secret: Buffer): ECDH {
  const key = createECDH(curve)
  key.setPrivateKey(derive(secret, Buffer.alloc(0), ['push'], 32))
  return key
}

/** Speaks to the push services in this server's name. */
export class PushSender {
  private readonly publicKey: string
  private readonly privateKey: KeyObject

  constructor(secret: Buffer) {
    const key = pushKeyOf(secret)
    const point = key.getPublicKey()
    this.publicKey = point.toString('base64url')
    const [x, y, d] = [point.subarray(1, 33), point.subarray(33), key.getPrivateKey()].map(part => part.toString('base64url'))
    this.privateKey = createPrivateKey({ key: { kty: 'EC', crv: 'P-256', x, y, d }, format: 'jwk' })
  }

  /** False when the browser no longer wants anything. A newer message about the same topic takes the place of one that still waits. */
  async send(subscription: Subscription, message: string, topic: string, now: number): Promise<boolean> {
    const { status } = await fetch(subscription.endpoint, {
      method: 'POST',
      body: new Uint8Array(encrypt(message, subscription)),
      headers: {
        authorization: `vapid t=${this.introduction(new URL(subscription.endpoint).origin, now)}, k=${this.publicKey}`,
        'content-encoding': 'aes128gcm',
        ttl: String(24 * 3600),
        urgency: 'high',
        topic: createHash('sha256').update(topic).digest('base64url').slice(0, 32),
      },
      redirect: 'error',
      signal: AbortSignal.timeout(10_000),
    })
    return status !== 404 && status !== 410
  }

  private introduction(service: string, now: number): string {
    const claims = { aud: service, exp: Math.floor(now / 1000) + 12 * 3600, sub: `mailto:${info.contact.email}` }
    const signed = [{ typ: 'JWT', alg: 'ES256' }, claims].map(part => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.')
    return `${signed}.${sign('sha256', Buffer.from(signed), { key: this.privateKey, dsaEncoding: 'ieee-p1363' }).toString('base64url')}`
  }
}
