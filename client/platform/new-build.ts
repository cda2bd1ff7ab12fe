/** Starts the app again with the newest build that the server has, once the service worker has all of it. */
export async function loadNewBuild(): Promise<void> {
  const registration = await navigator.serviceWorker?.getRegistration().catch(() => undefined)
  await registration?.update().catch(() => undefined)
  const worker = registration?.installing
  if (worker) {
    await new Promise<void>(resolve => {
      worker.onstatechange = () => (worker.state === 'activated' || worker.state === 'redundant') && resolve()
    })
  }
  location.reload()
}
