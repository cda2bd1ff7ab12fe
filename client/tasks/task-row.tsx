import { BadgeCheck, CalendarCheck2, IdCard, MessageCircle, PenLine, Play, Share2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { watchAdvert } from '#client/adverts/watch-advert.ts'
import { circlePage, compose } from '#client/circle/pages.ts'
import { profilePage } from '#client/profile/pages.ts'
import { realNamePage } from '#client/real-name/pages.ts'
import type { Task, TaskKind, TaskPage } from '#common/tasks.ts'
import { openLink } from '#platform/links.ts'
import { Button } from '#ui/button.tsx'
import { IconTile } from '#ui/icon-tile.tsx'
import { texts } from '#ui/language.ts'
import { openPage, usePage } from '#ui/navigation.tsx'
import { Phrases } from '#ui/phrases.tsx'
import { checkIn } from './check-in.ts'
import { taskCardPage } from './pages.ts'
import css from './task-row.module.css'

const t = texts({
  go: ['去参与', 'Go'],
  watch: ['去看看', 'Watch'],
  done: ['做完了', 'Done'],
  COIN: [(reward: number) => `${reward} Pevo`, reward => `${reward} Pevo`],
  EXP: [(reward: number) => `${reward} 经验`, reward => `${reward} points`],
  once: [(reward: string) => `完成后奖励 ${reward}`, reward => `Brings ${reward}`],
  often: [
    (done: number, limit: number, unit: string, reward: string) => `今日 ${done}/${limit} ${unit}，完成后得 ${reward}`,
    (done, limit, unit, reward) => `${done} of ${limit}${unit} today, ${reward} each`,
  ],
  goInSheet: ['去搞定', 'Go'],
  doneInSheet: ['已做完', 'Done'],
  onceInSheet: [(points: number) => `完成后奖励 ${points} 点经验`, points => `Brings ${points} points`],
  oftenInSheet: [
    (done: number, limit: number, unit: string, points: number) => `今天已完成 ${done}/${limit} ${unit}，做完得 ${points} 点经验`,
    (done, limit, unit, points) => `${done} of ${limit}${unit} today, ${points} points each`,
  ],
  times: ['次', ''],
  posts: ['条不同的动态', ' different posts'],
  described: [(description: string, reward: string) => `${description}，奖励 ${reward}`, (description, reward) => `${description}: ${reward}`],
})

const icons: Record<TaskKind, ReactNode> = {
  checkIn: <CalendarCheck2 />,
  post: <PenLine />,
  comment: <MessageCircle />,
  share: <Share2 />,
  profile: <IdCard />,
  realName: <BadgeCheck />,
  advert: <Play />,
}

const pages: Record<TaskPage, () => unknown> = {
  circle: () => openPage(circlePage),
  'circle/create': compose,
  profile: () => openPage(profilePage),
  realname: () => openPage(realNamePage),
  auto_task_card: () => openPage(taskCardPage),
}

/** Completes the task, or opens the page where the person can do it. */
function startTask({ kind, rewardLine, deepLink = '' }: Task, page: AbortSignal): unknown {
  if (kind === 'checkIn') return checkIn()
  if (kind === 'advert') return watchAdvert(rewardLine, page)
  return deepLink in pages ? void pages[deepLink as TaskPage]() : void openLink(deepLink)
}

/** A task and its reward. `inSheet`: uses the texts for `TaskSheet`, where all rewards are experience points. */
export const TaskRow = observer(function TaskRow({ task, inSheet = false }: { task: Task; inSheet?: boolean }) {
  const { kind, title, completedCount, dailyLimit, buttonText } = task
  const page = usePage()
  const isDone = completedCount >= dailyLimit
  return (
    <div className={css.row}>
      <IconTile>{icons[kind]}</IconTile>
      <div className={css.main}>
        <span>
          <b>{title}</b>
          <small>
            <Phrases text={hintOf(task, inSheet)} />
          </small>
          {dailyLimit > 1 && (
            <span className={css.steps}>
              {Array.from({ length: dailyLimit }, (_, step) => (
                <i key={step} data-done={step < completedCount || undefined} />
              ))}
            </span>
          )}
        </span>
        <Button look="soft" disabled={isDone} onTap={() => startTask(task, page.signal)}>
          {isDone ? (inSheet ? t.doneInSheet : t.done) : (buttonText ?? (kind === 'advert' ? t.watch : inSheet ? t.goInSheet : t.go))}
        </Button>
      </div>
    </div>
  )
})

function hintOf({ kind, rewardLine, reward, description, completedCount, dailyLimit }: Task, inSheet: boolean): string {
  const brings = t[rewardLine](reward)
  // Says "2 posts" instead of "2 times", because several comments on the same post are rewarded only once.
  const unit = kind === 'comment' || kind === 'share' ? t.posts : t.times
  if (description) return t.described(description, brings)
  if (inSheet) return dailyLimit > 1 ? t.oftenInSheet(completedCount, dailyLimit, unit, reward) : t.onceInSheet(reward)
  return dailyLimit > 1 ? t.often(completedCount, dailyLimit, unit, brings) : t.once(brings)
}
