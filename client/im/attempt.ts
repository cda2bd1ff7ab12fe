import { ImCode, succeeded } from '#common/im/codes.ts'
import { showAppToast } from '#ui/toast.tsx'
import { failureText, imTexts } from './failure-text.ts'
import type { ImResult } from './sdk/types.ts'

/**
 * Does what somebody has asked for, and tells them when it was not done, such as without a network; true when it was.
 * `failed` is for when the service does not say why.
 */
export async function attempt(act: () => Promise<ImResult<unknown>>, failed: string | ((result: ImResult<unknown>) => string)): Promise<boolean> {
  const result = await act()
  if (succeeded(result.code)) return true
  if (typeof failed === 'string') showAppToast(failureText(result, failed))
  else showAppToast(result.code === ImCode.localFailure ? imTexts.noNetwork : failed(result))
  return false
}
