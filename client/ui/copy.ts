import { copyText } from '#platform/clipboard.ts'
import { texts } from './language.ts'
import { showAppToast } from './toast.tsx'

const t = texts({
  copied: ['复制成功', 'Copy Success'],
  notCopied: ['没有复制成功', 'Could not be copied'],
})

/** Copies text to the clipboard, and shows a toast with the result. */
export async function copyToClipboard(text: string, copied = t.copied): Promise<void> {
  showAppToast((await copyText(text)) ? copied : t.notCopied)
}
