import { saveFile } from '#net/save-file.ts'
import { log } from '#platform/log.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { readableMessage } from '#ui/loaded.tsx'
import { formatExactTime } from '#ui/time.ts'
import { showAppToast } from '#ui/toast.tsx'
import type { ViewerItem } from './viewer.tsx'

const t = texts({
  saving: ['保存中，请稍候', 'Saving, please wait'],
  saved: ['已保存到相册', 'Saved to your album'],
  notSaved: [(why: string) => `保存不成功：${why}`, why => `Could not be saved: ${why}`],
  imageSaved: ['图片已保存到手机', 'Image saved successfully'],
  imageNotSaved: ['图片保存失败', 'Failed to save image'],
  videoSaved: ['视频已保存到手机', 'Video saved successfully'],
  videoNotSaved: ['视频保存失败', 'Failed to save video'],
  ready: ['已准备好，点击保存到相册', 'Ready. Tap to save it to your album'],
  save: ['保存', 'Save'],
})

/** Saves a picture or video to the device, and shows the result in a toast. Files from chats have their own texts. */
export async function saveMedia(kind: 'image' | 'video', { url, localUrl, sender }: ViewerItem): Promise<void> {
  showAppToast(t.saving)
  try {
    const tapAgain = () => confirm({ title: t.ready, ok: t.save })
    if (await saveFile(url || (localUrl ?? ''), `Tovrel_${timeForName()}`, { tapAgain })) showAppToast(sender ? t[`${kind}Saved`] : t.saved)
  } catch (error) {
    log(`[Viewer] ${url} was not saved: ${error}`)
    showAppToast(sender ? t[`${kind}NotSaved`] : t.notSaved(readableMessage(error)))
  }
}

/** Formats the current time as cameras do in file names: 20260307_183005. */
const timeForName = () => formatExactTime(Date.now()).replaceAll(/[-:]/g, '').replace(' ', '_')
