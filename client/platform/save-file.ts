/** Only there do pictures and videos come into the album through the phone's own sheet; elsewhere a download is found there. */
const savesBySharing = (): boolean =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) || (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1)

interface SaveOptions {
  /** Phones open their sheet only soon after a tap: when fetching has taken longer, this asks for another one. */
  tapAgain?: () => Promise<boolean>
}

/**
 * Puts a picture or a video where the person finds it again. `name` needs no ending: the content tells it. False when
 * the phone's sheet was open: what became of the file there, only the person knows. Throws when it could not be fetched.
 */
export async function saveFile(address: string, name: string, { tapAgain }: SaveOptions = {}): Promise<boolean> {
  const content = await fetchFile(address)
  const file = new File([content], withExtension(name, content.type), { type: content.type })
  if (savesBySharing() && navigator.canShare?.({ files: [file] }) && (await wasOffered(file, tapAgain))) return false
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  return true
}

/** What answers with a page instead, such as the sign-in of a hotel's network, has no file for us. */
async function fetchFile(address: string): Promise<Blob> {
  const response = await fetch(address)
  const content = await response.blob()
  if (!response.ok || /^(text\/html|application\/json)/.test(content.type)) throw new Error(`${response.status} ${content.type}`)
  return content
}

/** False when the browser does not open its sheet at all. */
async function wasOffered(file: File, tapAgain?: () => Promise<boolean>): Promise<boolean> {
  try {
    await navigator.share({ files: [file] })
    return true
  } catch (error) {
    const name = error instanceof DOMException ? error.name : ''
    if (name === 'NotAllowedError' && tapAgain) return !(await tapAgain()) || wasOffered(file)
    return name === 'AbortError'
  }
}

const extensions: Record<string, string> = { 'image/jpeg': 'jpg', 'video/quicktime': 'mov', 'video/x-matroska': 'mkv' }

function withExtension(name: string, type: string): string {
  const extension = extensions[type] ?? /^(?:image|video|audio)\/(?:x-)?([a-z0-9]+)/.exec(type)?.[1]
  return extension && !name.endsWith(`.${extension}`) ? `${name}.${extension}` : name
}
