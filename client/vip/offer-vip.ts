import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { vipPage } from './pages.ts'

const t = texts({ title: ['开通VIP会员', 'Become a VIP'], ok: ['去开通', 'See plans'] })

/** Called when a person without VIP taps a VIP feature. Explains what they would get, and offers the page with the plans. */
export async function offerVip(text: string, { title, ok } = t): Promise<void> {
  if (await confirm({ title, text, ok })) await openPage(vipPage)
}
