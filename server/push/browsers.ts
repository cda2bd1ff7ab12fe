import { createECDH, hkdfSync } from 'node:crypto'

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

const newKey = () => createECDH('prime256v1')
const keyBytes = 65
const leastSecret = 16

/** Something can be sealed for it. */
export function isUsable({ p256dh, auth }: Subscription): boolean {
  const [browser, secret] = [p256dh, auth].map(part => Buffer.from(part, 'base64url'))
  if (browser?.length !== keyBytes || !secret || secret.length < leastSecret) return false
  const key = newKey()
  key.generateKeys()
  try {
    return key.computeSecret(browser).length > 0
  } catch {
    return false
  }
}

/** In whose name this server speaks to the push services. Browsers tie their subscriptions to the public one. */
export function keysFrom(secret: Uint8Array): { publicKey: string; privateKey: string } {
  const key = newKey()
  const privateKey = Buffer.from(hkdfSync('sha256', secret, '', 'push', 32))
  key.setPrivateKey(privateKey)
  // Not as the key tells it: it leaves out zeros at the beginning, and then no push service takes it.
  return { publicKey: key.getPublicKey('base64url'), privateKey: privateKey.toString('base64url') }
}
