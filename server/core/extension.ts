import { ImCode } from '#common/im/codes.ts'
import { imLimits } from '#common/im/limits.ts'
import { readJsonRecord } from '#common/lenient.ts'
import { refuse } from './refusal.ts'

/**
 * Changes a record's extension key by key, so that no feature of the app loses what another one keeps there;
 * null takes a key away. What is sent under the service's own keys changes nothing.
 */
export function mergeExtension(stored: string | undefined, sent: string, serviceKeys: readonly string[]): string {
  const merged = readJsonRecord(stored)
  for (const [key, value] of Object.entries(readJsonRecord(sent))) {
    if (serviceKeys.includes(key)) continue
    if (value === null) delete merged[key]
    else merged[key] = value
  }
  const extension = JSON.stringify(merged)
  return Buffer.byteLength(extension) <= imLimits.recordExtensionBytes
    ? extension
    : refuse(['资料太长', 'This is too long to be saved'], ImCode.badArgument)
}
