import { confirmExternalLink } from '#client/chat/rich-text/open-piece.tsx'
import { postPage } from '#client/circle/pages.ts'
import { profilePage } from '#client/profile/pages.ts'
import { realNamePage } from '#client/real-name/pages.ts'
import { type Fields, readHttpUrl, readText } from '#common/lenient.ts'
import { session } from '#im/session.ts'
import { openLink } from '#platform/links.ts'
import { copyToClipboard } from '#ui/copy.ts'
import { openPage } from '#ui/navigation.tsx'

type Act = (params: Fields) => unknown

const openProfile = () => openPage(profilePage)
const openRealName = () => openPage(realNamePage)
/** Asks before it opens the page, because other people could have forged the card. */
const openWebPage = ({ url, title }: Fields) => readHttpUrl(url) && confirmExternalLink(readText(url), readText(title))

/** The pages of the app that a card can lead to. */
const routes = new Map<string, Act>([
  ['circle', () => session.showTab('community')],
  ['user_info', openProfile],
  ['user-info', openProfile],
  ['real_name_verify', openRealName],
  ['real-name-verify', openRealName],
  ['circle_post_detail', ({ postId }) => readText(postId) && openPage(postPage, { postId: readText(postId) })],
])

/** The actions of a tap on a card, by name. */
const actions = new Map<string, Act>([
  ['openUrl', openWebPage],
  ['openWebView', openWebPage],
  ['openAppRoute', params => routes.get(readText(params.route))?.(params)],
  ['copyText', ({ text }) => readText(text) && copyToClipboard(readText(text))],
  ['callPhone', ({ phone }) => openLink(`tel:${readText(phone).replace(/[\s-]/g, '')}`)],
  ['dismiss', () => {}],
])

export const isCardAction = (name: string): boolean => actions.has(name)

/** Does nothing if the name is unknown, or a value is missing. */
export const runCardAction = (name: string, params: Fields): unknown => actions.get(name)?.(params)
