import { ImCode } from '#common/im/codes.ts'
import { refusals } from '#common/refusals.ts'
import { texts } from '#ui/language.ts'
import type { ImResult } from './sdk/types.ts'

export const imTexts = texts({
  connecting: ['连接中…', 'Connecting…'],
  noNetwork: refusals.noNetwork,
})

/** Returns the error message for a failed request. `otherwise`: used if the service gives no reason. */
export function failureText({ code, errorDetails }: Pick<ImResult, 'code' | 'errorDetails'>, otherwise = ''): string {
  return code === ImCode.localFailure ? imTexts.noNetwork : errorDetails || otherwise
}
