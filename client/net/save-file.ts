import type { Text } from '#common/text.ts'
import { localized } from '#ui/language.ts'
import { statusMessage, transportMessage } from './failure-texts.ts'

/**
 * True on Apple's phones and tablets, which save pictures and videos to the album only through their share sheet. On other
 * devices, downloads appear in the album.
 */
const savesThroughShareSheet = (): boolean =>
  /iPhone|iPad|iPod/.test(navigator.userAgent) || (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1)

interface SaveOptions {
  /**
   * Browsers open the share sheet only shortly after a tap. If the download took longer, this function asks for another tap.
   * Returns false if the person declines.
   */
  tapAgain?: () => Promise<boolean>
}

/**
 * Saves a picture or video to the device, and adds the file extension to `name`. Returns false if the share sheet was opened:
 * whether the person has saved the file there is unknown. Throws an error with a message for people if the download fails.
 */
export async function saveFile(address: string, name: string, { tapAgain }: SaveOptions = {}): Promise<boolean> {
  const content = await fetchFile(address)
  const file = new File([content], withExtension(name, content.type), { type: content.type })
  if (savesThroughShareSheet() && navigator.canShare?.({ files: [file] }) && (await openShareSheet(file, tapAgain))) return false
  const link = document.createElement('a')
  link.href = URL.createObjectURL(file)
  link.download = file.name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  return true
}

async function fetchFile(address: string): Promise<Blob> {
  let problem: Text
  try {
    const response = await fetch(address)
    const content = await response.blob()
    // Some networks return a web page instead of the file, such as the login page of a hotel.
    const isWebPage = /^(text\/html|application\/json)/.test(content.type)
    if (response.ok && !isWebPage) return content
    problem = response.ok ? transportMessage(new TypeError()) : statusMessage(response.status)
  } catch (error) {
    problem = transportMessage(error)
  }
  throw new Error(localized(problem))
}

/** Returns false if the browser refuses. */
async function openShareSheet(file: File, tapAgain?: () => Promise<boolean>): Promise<boolean> {
  try {
    await navigator.share({ files: [file] })
    return true
  } catch (error) {
    const name = error instanceof DOMException ? error.name : ''
    if (name === 'NotAllowedError' && tapAgain) return !(await tapAgain()) || openShareSheet(file)
    return name === 'AbortError'
  }
}

const extensions: Record<string, string> = { 'image/jpeg': 'jpg', 'video/quicktime': 'mov', 'video/x-matroska': 'mkv' }

function withExtension(name: string, type: string): string {
  const extension = extensions[type] ?? /^(?:image|video|audio)\/(?:x-)?([a-z0-9]+)/.exec(type)?.[1]
  return extension && !name.endsWith(`.${extension}`) ? `${name}.${extension}` : name
}
