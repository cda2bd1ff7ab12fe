export type Language = 'zh' | 'en'

/** What people read. */
export type Text = readonly [chinese: string, english: string]

export const inLanguage = <T>([chinese, english]: readonly [T, T], language: Language): T => (language === 'zh' ? chinese : english)
