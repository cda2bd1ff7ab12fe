import { AiStream, isAnswering } from '#common/ai.ts'
import type { SentMessage } from '#common/im/records.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  answering: ['正在回答…', 'Answering…'],
  stopped: ['已停止回答', 'Stopped'],
  failed: ['请求大语言模型失败', 'Failed request to the language model'],
})

/** Returns the text that is shown in place of an empty AI answer. */
export function emptyAnswerText(message: Pick<SentMessage, 'aiConfig'>): string {
  if (isAnswering(message)) return t.answering
  return message.aiConfig?.aiStreamStatus === AiStream.stopped ? t.stopped : t.failed
}
