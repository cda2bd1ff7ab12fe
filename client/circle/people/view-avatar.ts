import { openPictures } from '#client/media/viewer/viewer.tsx'
import { people } from '#im/people/people.ts'

/** Opens the avatar on the full screen, unless it consists of letters only. */
export function viewAvatar(accountId: string): void {
  const url = people.avatarOf(accountId)
  if (url) void openPictures([{ url }], 0, { canShare: false })
}
