import { ImCode, succeeded } from '#common/im/codes.ts'
import { showAppToast } from '#ui/toast.tsx'
import { failureText, imTexts } from './failure-text.ts'
import { im } from './sdk/im.ts'
import type { ImResult } from './sdk/types.ts'

/**
 * Does what somebody has asked for, and tells them when it was not done; true when it was. Without a network they
 * learn so at once. `failed` is for when the service does not say why.
 */
export async function attempt(act: () => Promise<ImResult<unknown>>, failed: string | ((result: ImResult<unknown>) => string)): Promise<boolean> {
  const result = im.status === 'logined' ? await act() : { code: ImCode.localFailure }
  if (succeeded(result.code)) return true
  if (result.code === ImCode.localFailure) showAppToast(imTexts.noNetwork)
  else showAppToast(typeof failed === 'string' ? failureText(result) || failed : failed(result))
  return false
}
