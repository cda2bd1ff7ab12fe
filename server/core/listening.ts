/** What others say while the server stands still is heard afterwards: of such a time, only so much counts as their silence. */
const longestPause = 1000
let looked = Date.now()
let time = 0

/** In milliseconds, the clock for how long others are silent: it runs only while this process listens. */
export function listeningTime(): number {
  const now = Date.now()
  time += Math.min(Math.max(now - looked, 0), longestPause)
  looked = now
  return time
}

setInterval(listeningTime, longestPause / 2).unref()
