import { lookup } from 'node:dns/promises'
import ipaddr from 'ipaddr.js'

/** Milliseconds. A person has tapped a link and waits. If the check takes longer, browsers block the new tab as a pop-up. */
const timeout = 1500
const mostRedirects = 3

/** Checks whether the app may show a website in a frame. Returns false if the website does not respond. */
export async function allowsFraming(host: string): Promise<boolean> {
  const signal = AbortSignal.timeout(timeout)
  try {
    let address = new URL(`https://${host}/`)
    for (let moves = 0; moves <= mostRedirects; moves++) {
      if (address.protocol !== 'https:' || address.port || !(await hasPublicAddress(address.hostname))) return false
      const { ok, status, headers } = await fetch(address, { method: 'HEAD', redirect: 'manual', signal })
      const elsewhere = status >= 300 && status < 400 && headers.get('location')
      if (!elsewhere) return ok && !forbidsFrames(headers)
      address = new URL(elsewhere, address)
    }
  } catch {}
  return false
}

/** Prevents requests to hosts that only this server can reach. */
async function hasPublicAddress(host: string): Promise<boolean> {
  const addresses = await lookup(host, { all: true })
  return addresses.every(({ address }) => ipaddr.process(address).range() === 'unicast')
}

const forbidsFrames = (headers: Headers): boolean =>
  headers.has('x-frame-options') || /frame-ancestors (?!\*)/i.test(headers.get('content-security-policy') ?? '')
