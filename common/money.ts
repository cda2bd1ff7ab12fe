/** Formats cents as yuan: 600 is "6", 650 is "6.50". */
export const yuan = (cents: number): string => (cents % 100 === 0 ? String(cents / 100) : exactYuan(cents))
/** Formats cents as yuan: 650 is "6.5". */
export const shortYuan = (cents: number): string => String(cents / 100)
/** Formats cents as yuan: 600 is "6.00". */
export const exactYuan = (cents: number): string => (cents / 100).toFixed(2)
