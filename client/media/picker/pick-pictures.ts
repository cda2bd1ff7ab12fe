import { pickFiles } from '#platform/pick-files.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  circle: ['最多选 9 张图片', 'At most 9 pictures'],
  report: ['最多上传 5 张图片', 'At most 5 pictures'],
  feedback: ['最多上传 5 张图片', 'At most 5 pictures'],
  teamAppeal: ['最多上传5张图片', 'At most 5 pictures'],
  chat: ['一次最多选 9 个', 'At most 9 at a time'],
})

/** How many pictures each form takes. */
const most = { circle: 9, report: 5, feedback: 5, teamAppeal: 5 } as const

/** As many pictures as the form still takes; says so when it is full, or when more were picked. */
export async function pickPictures(form: keyof typeof most, attached: number): Promise<File[]> {
  const room = most[form] - attached
  if (room > 0) return cut(await pickFiles({ accept: 'image/*', several: room > 1 }), room, t[form])
  showAppToast(t[form])
  return []
}

/** Pictures and videos to send in a chat. */
export async function pickForChat(): Promise<File[]> {
  return cut(await pickFiles({ accept: 'image/*,video/*', several: true }), 9, t.chat)
}

function cut(files: File[], room: number, message: string): File[] {
  if (files.length > room) showAppToast(message)
  return files.slice(0, room)
}
