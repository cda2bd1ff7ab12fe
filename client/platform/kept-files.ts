/** Files that wait on the device, such as the pictures of a post that is not sent yet. Without https there is no such place. */
const place = () => globalThis.caches?.open('kept-files')

const address = (name: string, index: number) => `/kept/${encodeURIComponent(name)}/${index}`

export async function keepFiles(name: string, files: readonly File[]): Promise<void> {
  const cache = await place()
  if (!cache) return
  await forgetFiles(name)
  for (const [index, file] of files.entries()) {
    const headers = { 'content-type': file.type, 'x-name': encodeURIComponent(file.name) }
    await cache.put(address(name, index), new Response(file, { headers }))
  }
}

export async function readKeptFiles(name: string): Promise<File[]> {
  const cache = await place()
  const files: File[] = []
  for (;;) {
    const kept = await cache?.match(address(name, files.length))
    if (!kept) return files
    const type = kept.headers.get('content-type') ?? ''
    files.push(new File([await kept.blob()], decodeURIComponent(kept.headers.get('x-name') ?? ''), { type }))
  }
}

export async function forgetFiles(name: string): Promise<void> {
  const cache = await place()
  for (let index = 0; await cache?.delete(address(name, index)); index++);
}
