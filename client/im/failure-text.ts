import { ImCode } from '#common/im/codes.ts'
import { texts } from '#ui/language.ts'
import type { ImResult } from './sdk/types.ts'

export const imTexts = texts({
  connecting: ['连接中…', 'Connecting…'],
  noNetwork: ['当前网络不可用，请检查你的网络设置。', 'The current network is unavailable, please check your network settings.'],
})

/** What a person reads when the chat service did not do it; "" when it did not say why. */
export function failureText({ code, errorDetails = '' }: Pick<ImResult, 'code' | 'errorDetails'>): string {
  return code === ImCode.localFailure ? imTexts.noNetwork : errorDetails
}
