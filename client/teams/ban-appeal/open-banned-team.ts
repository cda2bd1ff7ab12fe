import { succeeded } from '#common/im/codes.ts'
import { im } from '#im/sdk/im.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { banAppealPage } from './pages.ts'

export const ownerTexts = texts({
  ownerOnly: ['仅群主可发起申诉', 'Only the owner of the group can appeal'],
  notChecked: ['验证权限失败', 'Could not check whether you own this group'],
})

/** Called when a banned team is tapped in a list. The owner can appeal; other members learn that only the owner can. */
export async function openBannedTeam(teamId: string, name: string): Promise<void> {
  const { code, data } = await im.call('getTeamInfo', { teamId })
  if (!succeeded(code) || !data) return showAppToast(ownerTexts.notChecked)
  if (data.ownerAccountId === im.account) void openPage(banAppealPage, { teamId, name })
  else showAppToast(ownerTexts.ownerOnly)
}
