import { ImCode, succeeded } from '#common/im/codes.ts'
import { showAppToast } from '#ui/toast.tsx'
import { failureText, imTexts } from './failure-text.ts'
import type { ImResult } from './sdk/types.ts'

/**
 * Sends a request to the chat service, and shows a toast if it fails. Returns whether it succeeded. `failed`: the toast's text
 * if the service gives no reason, or a function that chooses the text.
 */
export async function attempt(act: () => Promise<ImResult<unknown>>, failed: string | ((result: ImResult<unknown>) => string)): Promise<boolean> {
  const result = await act()
  if (succeeded(result.code)) return true
  if (typeof failed === 'string') showAppToast(failureText(result, failed))
  else showAppToast(result.code === ImCode.localFailure ? imTexts.noNetwork : failed(result))
  return false
}
