import { Compass, MessageCircle, UserRound, UsersRound } from 'lucide-react'
import { ConversationsTab } from '#client/chat/conversations/conversations-tab.tsx'
import { circleLists } from '#client/circle/home/circle-lists.ts'
import { unreadNotices } from '#client/circle/home/unread-notices.ts'
import { newRequests } from '#client/contacts/requests/new-requests.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { texts } from '#ui/language.ts'
import { lazyPart } from '#ui/navigation.tsx'
import type { TabPage } from '#ui/tab-pages.tsx'

const t = texts({
  chats: ['聊天', 'chats'],
  contacts: ['联系人', 'contacts'],
  community: ['社区', '社区'],
  profile: ['个人中心', 'profile'],
})

export interface Tab extends TabPage {
  /** Called when the tab is tapped while it is open. */
  onTapAgain?: () => void
  /** Called when the tab is opened, with the milliseconds since it was left, or since the main page opened. */
  onReturn?: (awayFor: number) => void
  /** Hidden in youth mode, with which parents block entertainment. */
  passesTime?: true
}

const loadMine = () => import('#client/mine/tab/mine-tab.tsx')

/** The first tab is part of the initial bundle. The code of the others is loaded afterwards. */
export const tabs: readonly Tab[] = [
  { key: 'chats', label: () => t.chats, Icon: MessageCircle, View: ConversationsTab, count: () => conversationList.unread },
  {
    key: 'contacts',
    label: () => t.contacts,
    Icon: UsersRound,
    View: lazyPart(() => import('#client/contacts/list/contacts-tab.tsx')),
    count: () => newRequests.count,
  },
  {
    key: 'community',
    label: () => t.community,
    Icon: Compass,
    View: lazyPart(() => import('#client/circle/home/circle-tab.tsx')),
    count: () => unreadNotices.unread,
    onTapAgain: () => circleLists.reload(),
    onReturn: awayFor => {
      circleLists.refreshAfter(awayFor)
      void unreadNotices.refresh()
    },
    passesTime: true,
  },
  {
    key: 'profile',
    label: () => t.profile,
    Icon: UserRound,
    View: lazyPart(loadMine),
    onReturn: async () => (await loadMine()).markMineTabOpened(),
  },
]
