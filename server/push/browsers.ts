import { createECDH, hkdfSync } from 'node:crypto'

/** A browser's subscription to push notifications. */
export interface Subscription {
  endpoint: string
  /** The browser's public key. `auth` is a secret that it shares with this server. */
  p256dh: string
  auth: string
}

/**
 * The push services of the browser makers. Other endpoints are refused, since they could name a host that only this server
 * can reach.
 */
const services =
  /^https:\/\/(fcm\.googleapis\.com|updates\.push\.services\.mozilla\.com|[a-z0-9-]+\.push\.apple\.com|[a-z0-9-]+\.notify\.windows\.com)\//
export const isPushService = (endpoint: string): boolean => services.test(endpoint)

const newKey = () => createECDH('prime256v1')
const keyBytes = 65
const shortestSecret = 16

/** Checks that notifications can be encrypted with these keys. */
export function isUsable({ p256dh, auth }: Subscription): boolean {
  const [browser, secret] = [p256dh, auth].map(part => Buffer.from(part, 'base64url'))
  if (browser?.length !== keyBytes || !secret || secret.length < shortestSecret) return false
  const key = newKey()
  key.generateKeys()
  try {
    return key.computeSecret(browser).length > 0
  } catch {
    return false
  }
}

/**
 * Derives the keys with which this server identifies itself to push services. They must stay the same: each subscription of a
 * browser works only with the public key for which it was made.
 */
export function keysFrom(secret: Uint8Array): { publicKey: string; privateKey: string } {
  const key = newKey()
  const privateKey = Buffer.from(hkdfSync('sha256', secret, '', 'push', 32))
  key.setPrivateKey(privateKey)
  // `getPrivateKey` would leave out leading zeros, which makes the key invalid.
  return { publicKey: key.getPublicKey('base64url'), privateKey: privateKey.toString('base64url') }
}
