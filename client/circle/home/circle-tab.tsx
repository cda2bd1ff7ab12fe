import { Bell, Footprints, PenLine } from 'lucide-react'
import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ComponentType, useEffect, useRef, useState } from 'react'
import { composerPage, footprintsPage, noticesPage } from '#client/circle/pages.ts'
import { TopicList } from '#client/circle/topics/topic-list.tsx'
import { Badge } from '#ui/badge.tsx'
import { IconButton } from '#ui/button.tsx'
import { FloatingButton } from '#ui/floating-button.tsx'
import { texts } from '#ui/language.ts'
import { LineTabs } from '#ui/line-tabs.tsx'
import { openPage } from '#ui/navigation.tsx'
import { circleNews } from './circle-news.ts'
import css from './circle-tab.module.css'
import { FriendsFeed, SquareFeed } from './feeds.tsx'

const t = texts({
  square: ['推荐', 'For you'],
  topics: ['大家在聊', 'Topics'],
  friends: ['好友', 'Friends'],
  footprints: ['我的足迹', 'My footprints'],
  notices: ['通知中心', 'Notifications'],
  compose: ['发表动态', 'New post'],
})

/** A list of the circle. `taps` grows when it should go back to the top and ask anew. */
interface CircleList {
  key: string
  label: () => string
  View: ComponentType<{ taps: number }>
}

const lists: readonly CircleList[] = [
  { key: 'square', label: () => t.square, View: SquareFeed },
  { key: 'topics', label: () => t.topics, View: TopicList },
  { key: 'friends', label: () => t.friends, View: FriendsFeed },
]

/** Its lists all stay where they are while another one is shown; each is loaded when it is first opened. */
export default observer(function CircleTab() {
  const [current, setCurrent] = useState('square')
  const [opened, setOpened] = useState<readonly string[]>(['square'])
  const open = (key: string) => {
    setCurrent(key)
    setOpened(before => (before.includes(key) ? before : [...before, key]))
  }
  const compose = async () => {
    if (!(await openPage(composerPage, {}))) return
    open('square')
    circleNews.tap()
  }
  return (
    <div className={css.circle}>
      <header className={css.bar}>
        <LineTabs tabs={lists.map(({ key, label }) => ({ key, label: label() }))} current={current} onPick={open} inBar />
        <IconButton label={t.footprints} onTap={() => void openPage(footprintsPage)}>
          <Footprints />
        </IconButton>
        <span className={css.notices}>
          <IconButton label={t.notices} onTap={() => void openPage(noticesPage)}>
            <Bell />
          </IconButton>
          <Badge count={circleNews.unread} />
        </span>
      </header>
      {lists.map(
        ({ key, View }) =>
          opened.includes(key) && (
            <ListFrame key={key} isShown={key === current}>
              <View taps={circleNews.taps} />
            </ListFrame>
          ),
      )}
      <FloatingButton label={t.compose} onTap={() => void compose()}>
        <PenLine />
      </FloatingButton>
    </div>
  )
})

const ListFrame = observer(function ListFrame({ isShown, children }: { isShown: boolean; children: React.ReactNode }) {
  const frame = useRef<HTMLElement>(null)
  useEffect(
    () =>
      reaction(
        () => circleNews.taps,
        () => isShown && frame.current?.scrollTo({ top: 0 }),
      ),
    [isShown],
  )
  return (
    <main ref={frame} className={css.list} hidden={!isShown}>
      {children}
    </main>
  )
})
