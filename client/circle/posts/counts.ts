import { twoDigits } from '#ui/time.ts'

/** Shortens a number to four characters: "999", "1.5k", "1.2w" (12,000), "12w". */
export function formatCount(count: number): string {
  if (count < 1000) return String(Math.max(0, count))
  if (count < 10_000) return `${cut(count / 1000)}k`
  const tenThousands = count / 10_000
  return `${tenThousands < 10 ? cut(tenThousands) : Math.floor(tenThousands)}w`
}

/** Rounds down, so that the text never shows more than there are. */
const cut = (number: number) => (Math.floor(number * 10) / 10).toFixed(1)

/** Minutes and seconds, such as "01:15". */
export function formatVideoLength(seconds: number): string {
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(Math.floor(seconds % 60))}`
}
