import { useEffect } from 'react'
import { im } from '#im/sdk/im.ts'
import { type Loaded, useLoaded } from '#ui/loaded.tsx'

/** What the account has chosen, as it is now: a change on another device shows here at once. */
export function useSettings<Value>(load: () => Promise<Value>, seenBefore?: Value): Loaded<Value> {
  const settings = useLoaded(load, seenBefore)
  useEffect(() => {
    const refresh = () => void settings.refresh()
    return im.follow({ onSettingsChanged: refresh, onDataSync: refresh })
  }, [settings])
  return settings
}
