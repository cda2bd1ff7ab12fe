/** What the app's own codes say. True to case, as older apps read them too. */
const prefixes = { user: 'tovRel://user/', team: 'tovRel://team/', signIn: 'tovrel://qr-login' } as const

export const userLink = (accountId: string): string => prefixes.user + accountId
export const teamLink = (teamId: string): string => prefixes.team + teamId
export const signInLink = (ticket: string): string => `${prefixes.signIn}?ticket=${encodeURIComponent(ticket)}`

interface QrTarget {
  /** Whose page to open; or where to sign in, and then the id is the ticket. */
  kind: keyof typeof prefixes
  id: string
}

/** Nothing for the codes of others. */
export function readQrLink(text: string): QrTarget | undefined {
  for (const kind of ['user', 'team', 'signIn'] as const) {
    if (!text.startsWith(prefixes[kind])) continue
    const rest = text.slice(prefixes[kind].length)
    const id = kind === 'signIn' ? new URLSearchParams(rest.split('?')[1]).get('ticket') : rest
    return id ? { kind, id } : undefined
  }
  return undefined
}
