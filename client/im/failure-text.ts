import { ImCode } from '#common/im/codes.ts'
import { refusals } from '#common/refusals.ts'
import { texts } from '#ui/language.ts'
import type { ImResult } from './sdk/types.ts'

export const imTexts = texts({
  connecting: ['连接中…', 'Connecting…'],
  noNetwork: refusals.noNetwork,
})

/** What a person reads when the chat service did not do it; without a reason, `otherwise`. */
export function failureText({ code, errorDetails }: Pick<ImResult, 'code' | 'errorDetails'>, otherwise = ''): string {
  return code === ImCode.localFailure ? imTexts.noNetwork : errorDetails || otherwise
}
