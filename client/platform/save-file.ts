/**
 * Puts a file where the person finds it again: phones offer their own sheet with "save to photos", other browsers
 * download. False when the person closed the sheet. Throws when the file could not be fetched.
 */
export async function saveFile(address: string, name: string): Promise<boolean> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`${response.status}`)
  const content = await response.blob()
  const file = new File([content], withExtension(name, content.type), { type: content.type })
  const isPhone = matchMedia('(pointer: coarse)').matches
  const shared = isPhone && navigator.canShare?.({ files: [file] }) ? await share(file) : undefined
  if (shared !== undefined) return shared
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  return true
}

/** Nothing when the browser will not share now; a person who closes the sheet has decided. */
async function share(file: File): Promise<boolean | undefined> {
  try {
    await navigator.share({ files: [file] })
    return true
  } catch (error) {
    return error instanceof DOMException && error.name === 'AbortError' ? false : undefined
  }
}

const extensions: Record<string, string> = { 'image/jpeg': 'jpg', 'video/quicktime': 'mov' }

function withExtension(name: string, type: string): string {
  if (/\.[a-z0-9]{2,5}$/i.test(name)) return name
  const extension = extensions[type] ?? /^(?:image|video|audio)\/([a-z0-9]+)$/.exec(type)?.[1]
  return extension ? `${name}.${extension}` : name
}
