import { useState } from 'react'

/** `run` does it, unless it still runs; `runs` says so until what it answered has ended. */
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
