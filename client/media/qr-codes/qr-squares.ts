import { encode, QrCodeDataType } from 'uqr'

interface QrSquares {
  /** Width and height of the code, in squares. */
  size: number
  /** SVG paths, in which each square is one unit wide. `markers`: the three large squares in the corners. `others`: all other squares. */
  markers: string
  others: string
}

/** `covered`: a picture will cover the middle, so the code needs more error correction. */
export function qrSquares(text: string, { covered = false } = {}): QrSquares {
  const { size, data, types } = encode(text, { ecc: covered ? 'H' : 'M', border: 0 })
  const squares = { size, markers: '', others: '' }
  for (const [y, row] of data.entries()) {
    for (const [x, isDark] of row.entries()) {
      if (isDark) squares[types[y]?.[x] === QrCodeDataType.Position ? 'markers' : 'others'] += `M${x} ${y}h1v1h-1z`
    }
  }
  return squares
}
