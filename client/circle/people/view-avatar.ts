import { openPictures } from '#client/media/viewer/viewer.tsx'
import { people } from '#im/people/people.ts'

/** Full screen; letters are as large as they get. */
export function viewAvatar(accountId: string): void {
  const url = people.avatarOf(accountId)
  if (url) void openPictures([{ url }], 0, { canShare: false })
}
