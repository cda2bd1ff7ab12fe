import { tell } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'

const t = texts({ title: ['开通VIP会员', 'Become a VIP'] })

/** To who taps what takes a membership: says what it would bring. */
export const offerVip = (text: string, title = t.title): Promise<void> => tell({ title, text })
