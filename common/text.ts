export type Language = 'zh' | 'en'

/** What people read. */
export type Text = readonly [chinese: string, english: string]

/** A field that keeps either what somebody has written, or, as JSON, words that are there in both languages. */
export const readText = (kept: string): Text => (kept.startsWith('["') ? JSON.parse(kept) : [kept, kept])

export const inLanguage = <T>([chinese, english]: readonly [T, T], language: Language): T => (language === 'zh' ? chinese : english)
