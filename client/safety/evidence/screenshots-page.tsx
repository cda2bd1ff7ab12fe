import { MessageCircleOff, X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useRef, useState } from 'react'
import { PickedPictures } from '#client/media/picked-pictures.ts'
import type { ConversationId } from '#common/im/records.ts'
import { useChatSession } from '#im/chat-cache/use-chat-session.ts'
import { session as own } from '#im/session.ts'
import { captureElement } from '#platform/capture-element.ts'
import { logError } from '#platform/log.ts'
import { Button } from '#ui/button.tsx'
import { texts } from '#ui/language.ts'
import { LoadedView, useLoaded } from '#ui/loaded.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { showAppToast } from '#ui/toast.tsx'
import css from './evidence.module.css'
import { EvidenceList, EvidenceMessage } from './evidence-message.tsx'
import type { Screenshot } from './pages.ts'
import { recentMessages } from './recent-messages.ts'
import { Watermark } from './watermark.tsx'

const t = texts({
  nothing: ['没有可截取的聊天记录', 'There are no messages here'],
  watermark: ['Tovrel防伪截图', 'Tovrel evidence'],
  hint: ['滚动到要取证的位置，再点「截图」', 'Scroll to what shows it, then tap Capture'],
  taken: [(count: number, left: number) => `已截 ${count} 张，还可截 ${left} 张`, (count, left) => `${count} taken, ${left} left`],
  take: ['截图', 'Capture'],
  failed: ['截屏没成功，请重试', 'That did not work. Please try again.'],
  remove: [(number: number) => `移除截图 ${number}`, number => `Remove picture ${number}`],
  done: ['完成', 'Done'],
})

/** Takes screenshots of a chat as evidence for a report. Each has a watermark with the account that has taken it. */
export default observer(function ScreenshotsPage({ conversationId, most }: { conversationId: ConversationId; most: number }) {
  const page = usePage<Screenshot[]>()
  const session = useChatSession(conversationId)
  const loaded = useLoaded(() => recentMessages(conversationId))
  const screenshots = usePageModel(() => new PickedPictures('report'))
  const [messageIdsOf] = useState(() => new Map<File, readonly string[]>())
  const area = useRef<HTMLDivElement>(null)
  const left = most - screenshots.list.length
  const take = async () => {
    if (!area.current) return
    const messageIds = idsInSight(area.current)
    try {
      const picture = await captureElement(area.current)
      if (!picture) return showAppToast(t.failed)
      const file = new File([picture], 'screenshot.png', { type: picture.type })
      messageIdsOf.set(file, messageIds)
      screenshots.add([file])
    } catch (error) {
      logError('[ChatScreenshot] 截屏出错: ', error)
      showAppToast(t.failed)
    }
  }
  return (
    <Page
      title={session.title}
      fixed
      footer={
        <div className={css.foot}>
          {screenshots.list.length > 0 && (
            <div className={css.shots}>
              {screenshots.list.map((shot, index) => (
                <span key={shot.id}>
                  <img src={shot.address} alt="" />
                  <button type="button" aria-label={t.remove(index + 1)} onClick={() => screenshots.remove(shot)}>
                    <X />
                  </button>
                </span>
              ))}
            </div>
          )}
          <div>
            <p>{screenshots.list.length > 0 ? t.taken(screenshots.list.length, left) : t.hint}</p>
            <Button look="soft" disabled={left <= 0 || !loaded.value?.length} onTap={take}>
              {t.take}
            </Button>
            {screenshots.list.length > 0 && (
              <Button onTap={() => page.close(screenshots.list.map(({ file }) => ({ file, messageIds: messageIdsOf.get(file) ?? [] })))}>
                {t.done}
              </Button>
            )}
          </div>
        </div>
      }
    >
      <LoadedView of={loaded}>
        {messages =>
          messages.length > 0 ? (
            <div ref={area} className={css.area}>
              <EvidenceList>
                {messages.map(message => (
                  <EvidenceMessage key={message.messageServerId} message={message} session={session} />
                ))}
              </EvidenceList>
              <Watermark text={`${t.watermark} ${own.accountId}`} />
            </div>
          ) : (
            <Empty icon={<MessageCircleOff />} text={t.nothing} />
          )
        }
      </LoadedView>
    </Page>
  )
})

/** Ids of the messages that are on the screen, at least in part. */
function idsInSight(area: Element): string[] {
  const { top, bottom } = area.getBoundingClientRect()
  const isInSight = (row: Element) => {
    const box = row.getBoundingClientRect()
    return box.bottom > top && box.top < bottom
  }
  return [...area.querySelectorAll<HTMLElement>('[data-message]')].filter(isInSight).map(({ dataset }) => dataset.message ?? '')
}
