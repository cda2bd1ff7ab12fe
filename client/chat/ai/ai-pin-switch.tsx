import { Bot } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { attempt } from '#im/attempt.ts'
import { aiUsers } from '#im/people/ai-users.ts'
import { texts } from '#ui/language.ts'
import { SwitchRow } from '#ui/rows.tsx'

const t = texts({
  pin: ['PIN置顶', 'PIN'],
  detail: ['显示在会话列表上方', 'Shown above the chats'],
  failed: ['操作没成功', 'That did not work'],
})

/** A switch that pins an AI user above the conversations. */
export const AiPinSwitch = observer(function AiPinSwitch({ accountId }: { accountId: string }) {
  return (
    <SwitchRow
      start={<Bot />}
      title={t.pin}
      detail={t.detail}
      on={aiUsers.isPinned(accountId)}
      onChange={on => attempt(() => aiUsers.setPinned(accountId, on), t.failed)}
    />
  )
})
