/** How the texts of the app's QR codes begin. Keep the capital letters: older versions of the app depend on them. */
const prefixes = { user: 'tovRel://user/', team: 'tovRel://team/', signIn: 'tovrel://qr-login' } as const

export const userLink = (accountId: string): string => prefixes.user + accountId
export const teamLink = (teamId: string): string => prefixes.team + teamId
export const signInLink = (ticket: string): string => `${prefixes.signIn}?ticket=${encodeURIComponent(ticket)}`

interface QrTarget {
  /** `signIn`: the code belongs to a browser that asks to sign in, and `id` identifies its request. */
  kind: keyof typeof prefixes
  id: string
}

/** Returns `undefined` for codes that do not belong to this app. */
export function readQrLink(text: string): QrTarget | undefined {
  for (const kind of ['user', 'team', 'signIn'] as const) {
    if (!text.startsWith(prefixes[kind])) continue
    const rest = text.slice(prefixes[kind].length)
    const id = kind === 'signIn' ? new URLSearchParams(rest.split('?')[1]).get('ticket') : rest
    return id ? { kind, id } : undefined
  }
  return undefined
}
