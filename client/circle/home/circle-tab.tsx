import { Bell, Footprints, PenLine } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ComponentType, type ReactNode, useEffect, useRef } from 'react'
import { compose, footprintsPage, noticesPage } from '#client/circle/pages.ts'
import { TopicList } from '#client/circle/topics/topic-list.tsx'
import { Badge } from '#ui/badge.tsx'
import { IconButton } from '#ui/button.tsx'
import { FloatingButton } from '#ui/floating-button.tsx'
import { texts } from '#ui/language.ts'
import { LineTabs } from '#ui/line-tabs.tsx'
import { openPage } from '#ui/navigation.tsx'
import { circleLists, type ListName } from './circle-lists.ts'
import css from './circle-tab.module.css'
import { FriendsFeed, SquareFeed } from './feeds.tsx'
import { unreadNotices } from './unread-notices.ts'

const t = texts({
  square: ['推荐', 'For you'],
  topics: ['大家在聊', 'Topics'],
  friends: ['好友', 'Friends'],
  footprints: ['我的足迹', 'My footprints'],
  notices: ['通知中心', 'Notifications'],
  compose: ['发表动态', 'New post'],
})

interface CircleList {
  name: ListName
  label: () => string
  View: ComponentType<{ reloadCount: number }>
}

const lists: readonly CircleList[] = [
  { name: 'square', label: () => t.square, View: SquareFeed },
  { name: 'topics', label: () => t.topics, View: TopicList },
  { name: 'friends', label: () => t.friends, View: FriendsFeed },
]

export default observer(function CircleTab() {
  const { current, reloadCounts } = circleLists
  return (
    <div className={css.circle}>
      <header className={css.bar}>
        <LineTabs
          tabs={lists.map(({ name, label }) => ({ key: name, label: label() }))}
          current={current}
          onPick={name => circleLists.open(name)}
          inBar
        />
        <span className={css.notices}>
          <IconButton label={t.notices} onTap={() => void openPage(noticesPage)}>
            <Bell />
          </IconButton>
          <Badge count={unreadNotices.unread} />
        </span>
        <IconButton label={t.footprints} onTap={() => void openPage(footprintsPage)}>
          <Footprints />
        </IconButton>
      </header>
      {lists.map(({ name, View }) => {
        const reloadCount = reloadCounts.get(name)
        return (
          reloadCount !== undefined && (
            <ListFrame key={name} isShown={name === current} reloadCount={reloadCount}>
              <View reloadCount={reloadCount} />
            </ListFrame>
          )
        )
      })}
      <FloatingButton label={t.compose} onTap={() => void compose()}>
        <PenLine />
      </FloatingButton>
    </div>
  )
})

function ListFrame({ isShown, reloadCount, children }: { isShown: boolean; reloadCount: number; children: ReactNode }) {
  const frame = useRef<HTMLElement>(null)
  useEffect(() => {
    if (reloadCount > 0) frame.current?.scrollTo({ top: 0 })
  }, [reloadCount])
  return (
    <main ref={frame} className={css.list} hidden={!isShown}>
      {children}
    </main>
  )
}
