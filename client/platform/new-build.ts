/** Starts the app again with the newest build that the server has. */
export async function loadNewBuild(): Promise<void> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined)
  await worker?.update().catch(() => undefined)
  location.reload()
}
