import { Plus, UserRoundX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { choosePeople } from '#client/contacts/selector/choose-people.tsx'
import { attempt } from '#im/attempt.ts'
import { people } from '#im/people/people.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { Button, IconButton } from '#ui/button.tsx'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { Note } from '#ui/note.tsx'
import { Page } from '#ui/page.tsx'
import { Empty, Failed, PageLoading } from '#ui/page-states.tsx'

const t = texts({
  title: ['黑名单', 'Black List'],
  about: ['你不会收到列表中任何联系人的消息', 'You will never receive any message from those person'],
  add: ['添加黑名单', 'Block somebody'],
  none: ['暂无黑名单', 'Nobody is blocked'],
  noneHint: ['点击右上角 + 添加黑名单', 'Tap + at the top right to block somebody'],
  release: ['解除', 'Release'],
  releaseQuestion: [(name: string) => `确定将 ${name} 移出黑名单吗？`, name => `Unblock ${name}?`],
  notDone: ['操作没成功', 'That did not work'],
})

export default observer(function BlacklistPage() {
  return (
    <Page
      title={t.title}
      background="white"
      actions={
        <IconButton label={t.add} onTap={() => void add()}>
          <Plus />
        </IconButton>
      }
    >
      <Note amber>{t.about}</Note>
      <Blocked />
    </Page>
  )
})

const Blocked = observer(function Blocked() {
  if (people.state === 'loading') return <PageLoading />
  if (people.state === 'failed') return <Failed onRetry={() => void people.load()} />
  if (people.blocked.size === 0) return <Empty icon={<UserRoundX />} text={t.none} hint={t.noneHint} />
  return [...people.blocked].map(accountId => (
    <PersonRow
      key={accountId}
      accountId={accountId}
      action={
        <Button look="soft" onTap={() => void release(accountId)}>
          {t.release}
        </Button>
      }
    />
  ))
})

async function add(): Promise<void> {
  for (const accountId of (await choosePeople()) ?? []) void attempt(() => people.setBlocked(accountId, true), t.notDone)
}

async function release(accountId: string): Promise<void> {
  const isSure = await confirm({ title: t.release, text: t.releaseQuestion(people.nameOf(accountId)), ok: t.release })
  if (isSure) await attempt(() => people.setBlocked(accountId, false), t.notDone)
}
