/** Reloads the app with the newest build on the server, after the service worker has downloaded it. */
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
