import { tagsToCharacters } from '#common/emoji.ts'
import { readRecord, readText } from '#common/lenient.ts'
import { customContent } from './custom-content.ts'
import type { Kind, KindFields } from './kind.ts'

export const TITLED_TEXT = 102

export interface TitledText {
  title: string
  body: string
}

export function titledTextOf(message: KindFields): TitledText | undefined {
  const { type, data } = customContent(message)
  const { title, body } = readRecord(data)
  return type === TITLED_TEXT && readText(title) ? { title: readText(title), body: readText(body) } : undefined
}

/** A text message with a title. */
export const titledText: Kind = {
  type: `custom/${TITLED_TEXT}`,
  fits: message => titledTextOf(message) !== undefined,
  line: message => titledTextOf(message)?.title ?? '',
  copyText(message) {
    const { title, body } = titledTextOf(message) ?? {}
    return tagsToCharacters(body || title || '')
  },
}
