import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { PlainContent } from '#client/chat/kinds/plain-content.tsx'
import { im } from '#im/sdk/im.ts'
import { log } from '#platform/log.ts'
import { Avatar } from '#ui/avatar.tsx'
import { texts } from '#ui/language.ts'
import { LoadedView, useLoaded } from '#ui/loaded.tsx'
import { usePage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { formatConversationTime } from '#ui/time.ts'
import { showAppToast } from '#ui/toast.tsx'
import css from './merged.module.css'
import { fetchMerged, type MergedMessage } from './merged-file.ts'

const t = texts({
  title: ['聊天记录', 'Chat History'],
  failed: ['信息获取失败', 'Message info error'],
})

export default observer(function MergedPage({ url, md5 }: { url: string; md5: string }) {
  const page = usePage()
  const history = useLoaded(signal => fetchMerged(url, md5, im, signal))
  const { state } = history
  useEffect(() => {
    if (state.at !== 'failed') return
    log(`[MergedMessagePage] getMessagesFromMergedMessage error: ${state.message}`)
    showAppToast(t.failed)
    page.close()
  }, [state, page])
  return (
    <Page title={t.title} background="white">
      <LoadedView of={history}>{merged => <Messages merged={merged} />}</LoadedView>
    </Page>
  )
})

const Messages = observer(function Messages({ merged }: { merged: readonly MergedMessage[] }) {
  const messages = merged.map(({ message }) => message)
  return merged.map(({ message, sender }, index) => {
    const { senderId, createTime, messageClientId } = message
    const isGrouped = messages[index - 1]?.senderId === senderId
    return (
      <article key={messageClientId} className={css.message} data-grouped={isGrouped || undefined}>
        {!isGrouped && <Avatar name={sender.name} src={sender.avatar} seed={senderId} size={40} />}
        <header>
          <h2>{sender.name}</h2>
          <time>{formatConversationTime(createTime)}</time>
        </header>
        <PlainContent message={message} shownWith={messages} />
      </article>
    )
  })
})
