import { encode, QrCodeDataType } from 'uqr'

interface QrSquares {
  /** So many squares wide and high. */
  size: number
  /** As paths whose unit is one square: the three eyes in the corners, and the others. */
  eyes: string
  others: string
}

/** `covered`: a picture lies on its middle. Without one there are fewer squares, which are read from farther away. */
export function qrSquares(text: string, { covered = false } = {}): QrSquares {
  const { size, data, types } = encode(text, { ecc: covered ? 'H' : 'M', border: 0 })
  const squares = { size, eyes: '', others: '' }
  for (const [y, row] of data.entries()) {
    for (const [x, isDark] of row.entries()) {
      if (isDark) squares[types[y]?.[x] === QrCodeDataType.Position ? 'eyes' : 'others'] += `M${x} ${y}h1v1h-1z`
    }
  }
  return squares
}
