import { encode, QrCodeDataType } from 'uqr'

interface QrSquares {
  /** So many squares wide and high. */
  size: number
  /** As paths whose unit is one square: the three eyes in the corners, and the others. */
  eyes: string
  others: string
}

/** A third of it may be covered, as by a picture in its middle. */
export function qrSquares(text: string): QrSquares {
  const { size, data, types } = encode(text, { ecc: 'H', border: 0 })
  const squares = { size, eyes: '', others: '' }
  for (const [y, row] of data.entries()) {
    for (const [x, isDark] of row.entries()) {
      if (isDark) squares[types[y]?.[x] === QrCodeDataType.Position ? 'eyes' : 'others'] += `M${x} ${y}h1v1h-1z`
    }
  }
  return squares
}
