import { chinaDayStart } from '#common/china-time.ts'

/** So soon the app notices that the day has turned. */
const looksEvery = 10_000
/** The service's clock may be a little behind, and would still answer for yesterday. */
const clocksDiffer = 3000

/** Called whenever another day has begun in China, where days count; answers how to end it. */
export function onNewDay(begun: () => void): () => void {
  const today = () => chinaDayStart(Date.now() - clocksDiffer)
  let day = today()
  const clock = setInterval(() => {
    const now = today()
    if (now !== day) begun()
    day = now
  }, looksEvery)
  return () => clearInterval(clock)
}
