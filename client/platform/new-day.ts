import { chinaDayStart } from '#common/china-time.ts'

/** Milliseconds between two checks. */
const checkInterval = 10_000
/** Milliseconds. The server's clock may be behind this device's. Without this delay, it could still return yesterday's data. */
const clockTolerance = 3000

/** Calls `begun` whenever a new day begins in China, until the returned function is called. */
export function onNewDay(begun: () => void): () => void {
  const today = () => chinaDayStart(Date.now() - clockTolerance)
  let day = today()
  const clock = setInterval(() => {
    const now = today()
    if (now !== day) begun()
    day = now
  }, checkInterval)
  return () => clearInterval(clock)
}
