import { useLayoutEffect, useRef } from 'react'
import css from './evidence.module.css'

const slant = -0.35
/** Pixels between two lines, and between two texts on the same line. */
const [lineDistance, gap] = [110, 32]

/** Covers its parent with a repeated text, and lets taps through. */
export function Watermark({ text }: { text: string }) {
  const layer = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const canvas = layer.current
    if (!canvas) return undefined
    const watcher = new ResizeObserver(() => paint(canvas, text))
    watcher.observe(canvas)
    return () => watcher.disconnect()
  }, [text])
  return <canvas ref={layer} className={css.watermark} />
}

function paint(canvas: HTMLCanvasElement, text: string): void {
  const { clientWidth: width, clientHeight: height } = canvas
  canvas.width = width * devicePixelRatio
  canvas.height = height * devicePixelRatio
  const context = canvas.getContext('2d')
  if (!context) return
  const { color, font } = getComputedStyle(canvas)
  context.scale(devicePixelRatio, devicePixelRatio)
  context.translate(width / 2, height / 2)
  context.rotate(slant)
  context.font = font
  context.fillStyle = color
  const reach = width + height
  const textDistance = context.measureText(text).width + gap
  for (let x = -reach; x < reach; x += textDistance) for (let y = -reach; y < reach; y += lineDistance) context.fillText(text, x, y)
}
