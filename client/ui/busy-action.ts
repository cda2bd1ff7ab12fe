import { useState } from 'react'

/** Prevents an action from running twice at the same time. `isRunning`: true until the promise that `act` returned settles. */
export function useBusyAction(act: (() => unknown) | undefined): readonly [run: () => Promise<void>, isRunning: boolean] {
  const [isRunning, setRunning] = useState(false)
  const run = async () => {
    const done = isRunning ? undefined : act?.()
    if (!(done instanceof Promise)) return
    setRunning(true)
    await done.finally(() => setRunning(false))
  }
  return [run, isRunning]
}
