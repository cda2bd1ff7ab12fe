import { Hash } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { TopicCover, useTopics } from '#client/circle/topics/topic-list.tsx'
import { texts } from '#ui/language.ts'
import { LoadedView } from '#ui/loaded.tsx'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { Empty } from '#ui/page-states.tsx'
import { ChoiceRow } from '#ui/rows.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'
import css from './composer-page.module.css'
import type { TopicOrTeam } from './draft.ts'

const t = texts({
  title: ['选话题', 'Topic'],
  posts: [(count: number) => `${count} 条内容`, count => `Posts: ${count}`],
  none: ['暂时没有可选话题', 'There are no topics at the moment'],
})

export const chooseTopic = (chosen?: string): Promise<TopicOrTeam | undefined> => openOverlay('sheet', <TopicSheet chosen={chosen} />)

const TopicSheet = observer(function TopicSheet({ chosen }: { chosen?: string }) {
  const sheet = usePage<TopicOrTeam>()
  const topics = useTopics()
  return (
    <SheetFrame title={t.title} fixed>
      <LoadedView of={topics}>
        {list =>
          list.length === 0 ? (
            <Empty icon={<Hash />} text={t.none} />
          ) : (
            <div className={css.list}>
              {list.map(topic => (
                <ChoiceRow
                  key={topic.id}
                  start={<TopicCover topic={topic} />}
                  title={topic.name}
                  detail={topic.description || t.posts(topic.postCount)}
                  chosen={topic.id === chosen}
                  onTap={() => sheet.close({ id: topic.id, name: topic.name })}
                />
              ))}
            </div>
          )
        }
      </LoadedView>
    </SheetFrame>
  )
})
