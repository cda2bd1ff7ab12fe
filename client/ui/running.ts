import { useState } from 'react'

/** Prevents an action from running twice at the same time. `run` starts it. `runs`: true until the returned promise settles. */
export function useRunning(act: (() => unknown) | undefined): readonly [run: () => Promise<void>, runs: boolean] {
  const [runs, setRuns] = useState(false)
  const run = async () => {
    const done = runs ? undefined : act?.()
    if (!(done instanceof Promise)) return
    setRuns(true)
    await done.finally(() => setRuns(false))
  }
  return [run, runs]
}
