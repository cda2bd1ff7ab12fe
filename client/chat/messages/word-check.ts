import { afterList } from '#im/conversations/conversation-list.ts'
import type { Message } from '#im/sdk/types.ts'
import { sensitiveWords } from '#im/sensitive-words.ts'
import { session } from '#im/session.ts'
import { log, logError } from '#platform/log.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({ blocked: ['内容包含敏感词，无法发送', 'Some words in it are not allowed, so it cannot be sent'] })

/** Returns false for a message that the service would block, and tells the user. If the check fails, the message is sent. */
export function checkWords(message: Message): boolean {
  try {
    const rule = sensitiveWords.findBlockingRule(message)
    if (!rule) return true
    log(`[MessageBusiness] 敏感词阻断命中"${rule.word}"，消息不发送`)
    showAppToast(sensitiveWords.tipOf(rule.categoryId) || t.blocked)
    return false
  } catch (error) {
    logError('[MessageBusiness] 敏感词检查异常，放行', error)
    return true
  }
}

session.onStart(() => afterList(0, () => void sensitiveWords.load()))
