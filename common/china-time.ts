const offset = 8 * 3600_000

/** Wall clock in China, without a zone: "2026-03-07T12:00:00". */
export function chinaTime(at: number): string {
  return new Date(at + offset).toISOString().slice(0, 19)
}

/** The same, ready to be shown: "2026-03-07 12:00:00". */
export function shownChinaTime(at: number): string {
  return chinaTime(at).replace('T', ' ')
}
