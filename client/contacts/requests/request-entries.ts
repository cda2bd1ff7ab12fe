import type { FriendApplication } from '#common/im/records.ts'

/** One row of the list: repeated requests with the same outcome stand together. */
export interface FriendRequestEntry {
  latest: FriendApplication
  older: FriendApplication[]
}

const keyOf = ({ applicantAccountId, recipientAccountId, status }: FriendApplication) => `${applicantAccountId}|${recipientAccountId}|${status}`

/** By the newest request of each row; the requests come newest first. */
export function foldApplications(applications: readonly FriendApplication[]): Map<FriendApplication, FriendRequestEntry> {
  const byKey = new Map<string, FriendRequestEntry>()
  for (const application of applications) {
    const entry = byKey.get(keyOf(application))
    if (entry) entry.older.push(application)
    else byKey.set(keyOf(application), { latest: application, older: [] })
  }
  return new Map([...byKey.values()].map(entry => [entry.latest, entry]))
}

export const unreadIn = ({ latest, older }: FriendRequestEntry): number => [latest, ...older].filter(application => !application.read).length
