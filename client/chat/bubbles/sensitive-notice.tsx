import { TriangleAlert } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { isRevoked } from '#client/chat/kinds/revoked.ts'
import { readRecord } from '#common/lenient.ts'
import { readExtension } from '#im/sdk/message-extension.ts'
import type { Message } from '#im/sdk/types.ts'
import { sensitiveWords } from '#im/sensitive-words.ts'
import css from './sensitive-notice.module.css'

/** Warns below a received message that contains suspicious words, such as a request for a verification code. */
export const SensitiveNotice = observer(function SensitiveNotice({ message }: { message: Message }) {
  const { yxSensitive } = readExtension(message)
  if (!yxSensitive || message.isSelf || isRevoked(message)) return null
  const tip = sensitiveWords.tipOf(readRecord(yxSensitive).categoryId)
  return (
    tip && (
      <p className={css.notice}>
        <TriangleAlert />
        <span>{tip}</span>
      </p>
    )
  )
})
