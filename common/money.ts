/** Formats cents as yuan: 9800 is "98.00". */
export const formatYuan = (cents: number): string => (cents / 100).toFixed(2)
