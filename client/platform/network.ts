/** False if the device is offline. Callers still try to connect, because a development server may run on the device itself. */
export const hasNetwork = (): boolean => navigator.onLine !== false

/** Milliseconds from the return of the network to each retry. A single one is not enough, because requests may still fail at first. */
const retryDelays = [0, 1000, 3000, 10_000]
const waiting = new Set<() => void>()

/** Calls `tryAgain` several times after each return of the network, until the returned function is called. */
export function onNetworkBack(tryAgain: () => void): () => void {
  if (waiting.size === 0) window.addEventListener('online', announceNetwork)
  waiting.add(tryAgain)
  return () => void waiting.delete(tryAgain)
}

/** Called when the browser notices the network, and when the chat has connected, because browsers miss some outages. */
export function announceNetwork(): void {
  const callAll = () => {
    for (const tryAgain of [...waiting]) tryAgain()
  }
  for (const after of retryDelays) setTimeout(callAll, after)
}
