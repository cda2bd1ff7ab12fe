import { observer } from 'mobx-react-lite'
import { RichText } from '#client/chat/rich-text.tsx'
import { MessageType } from '#common/im/records.ts'
import { readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'
import { customContent } from './custom-content.ts'
import type { ViewProps } from './kind.ts'

const t = texts({ unsupported: ['当前版本暂不支持该消息体', 'Nonsupport message Type'] })

export const UnknownView = observer(function UnknownView({ message }: ViewProps) {
  if (message.messageType !== MessageType.custom) return t.unsupported
  const isEmpty = Object.keys(customContent(message)).length === 0
  return <RichText text={isEmpty ? readText(message.text) || '[非文本消息]' : '[不认识的消息类型]'} />
})
