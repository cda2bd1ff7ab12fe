import { useEffect, useState } from 'react'
import { stored } from '#platform/storage.ts'
import type { StorageKey } from '#platform/storage-keys.ts'
import { usePage } from './navigation.tsx'

/**
 * Keeps the state of a form when the app is reloaded, until the page closes. `key`: key in the browser's storage. Include the
 * account id if each account needs its own draft.
 */
export function useFormDraft<Written extends object>(key: StorageKey, empty: () => Written): readonly [Written, (change: Partial<Written>) => void] {
  const page = usePage()
  const [written, setWritten] = useState((): Written => ({ ...empty(), ...(stored.json(key) as Partial<Written> | undefined) }))
  useEffect(() => {
    if (!page.signal.aborted) stored.setJson(key, written)
  }, [key, page, written])
  useEffect(() => {
    const forget = () => stored.remove(key)
    page.signal.addEventListener('abort', forget)
    return () => page.signal.removeEventListener('abort', forget)
  }, [key, page])
  return [written, change => setWritten(before => ({ ...before, ...change }))]
}
