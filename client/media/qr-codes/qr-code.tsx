import { useMemo } from 'react'
import { qrSquares } from './qr-squares.ts'

/** Fills its container, which needs a white margin: without one, scanners do not recognise the code. */
export function QrCode({ text, label }: { text: string; label: string }) {
  const { size, markers, others } = useMemo(() => qrSquares(text), [text])
  return (
    <svg viewBox={`0 0 ${size} ${size}`} shapeRendering="crispEdges" role="img" aria-label={label}>
      <path d={others} fill="var(--text)" />
      <path d={markers} fill="var(--brand-deep)" />
    </svg>
  )
}
