export type Language = 'zh' | 'en'

/** A text for people, in both languages. */
export type Text = readonly [chinese: string, english: string]

/** Reads a stored text: either one that a person has written, or the JSON of a `Text`. */
export const readBilingual = (kept: string): Text => (kept.startsWith('["') ? JSON.parse(kept) : [kept, kept])

export const inLanguage = <T>([chinese, english]: readonly [T, T], language: Language): T => (language === 'zh' ? chinese : english)
