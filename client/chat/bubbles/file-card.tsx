import { extensionOf } from '#common/files.ts'
import type { FileAttachment } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import css from './media.module.css'
import { useUpload } from './media.ts'
import { Sending } from './sending.tsx'

const hues: [number, RegExp][] = [
  [212, /^(docx?|wps|txt|md|rtf)$/],
  [150, /^(xlsx?|csv|et)$/],
  [18, /^(pptx?|key|dps)$/],
  [0, /^pdf$/],
  [40, /^(zip|rar|7z|tar|gz)$/],
  [280, /^(mp3|m4a|wav|flac|mp4|mov|avi|mkv)$/],
]

function sizeText(bytes: number): string {
  const units = ['B', 'KB', 'MB', 'GB']
  const power = Math.min(units.length - 1, Math.floor(Math.log(Math.max(1, bytes)) / Math.log(1024)))
  const value = bytes / 1024 ** power
  return `${power > 0 && value < 10 ? value.toFixed(1) : Math.round(value)} ${units[power]}`
}

/** A file in a message. A tap downloads it. */
export function FileCard({ message, file }: { message: Message; file: FileAttachment }) {
  const upload = useUpload(message)
  const extension = file.ext || extensionOf(file.name)
  const hue = hues.find(([, extensions]) => extensions.test(extension))?.[0] ?? 220
  return (
    <Sending message={message} fraction={upload}>
      <a className={css.file} href={file.url || undefined} download={file.name || undefined} target="_blank" rel="noopener noreferrer">
        <span className={css.texts}>
          <span className={css.name}>{file.name || extension}</span>
          <span className={css.size}>{sizeText(file.size)}</span>
        </span>
        <span className={css.icon} style={{ ['--hue' as string]: hue }}>
          {upload === undefined && (extension.slice(0, 4) || '?')}
        </span>
      </a>
    </Sending>
  )
}
