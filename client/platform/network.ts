/** Without one the device may still reach a service of its own, as while the app is tried out. */
export const hasNetwork = (): boolean => navigator.onLine !== false

/** In milliseconds after the browser has said so: it does when the device has joined a network, and requests may still fail for a moment. */
const triesAfter = [0, 1000, 3000, 10_000]
const waiting = new Set<() => void>()

/** Called when the network is back, and again soon after, for as long as somebody still waits for it; answers how to end it. */
export function onNetworkBack(tryAgain: () => void): () => void {
  if (waiting.size === 0) window.addEventListener('online', callWaiting)
  waiting.add(tryAgain)
  return () => void waiting.delete(tryAgain)
}

function callWaiting(): void {
  const callAll = () => {
    for (const tryAgain of [...waiting]) tryAgain()
  }
  for (const after of triesAfter) setTimeout(callAll, after)
}
