const widest = 200
const highest = 240
const narrowest = 72
/** Longer pictures show only their beginning. */
const longest = 5
/** Of the storage. */
const largestVersion = 1080

interface Size {
  width: number
  height: number
}

/** How large a picture is drawn, known before it has loaded so that nothing jumps. */
export function pictureSize({ width = 0, height = 0 }: Partial<Size>): Size {
  if (width < 1 || height < 1) return { width: 160, height: 160 }
  const scale = Math.min(widest / width, highest / height, 1)
  const within = (side: number, most: number) => Math.round(Math.min(most, Math.max(narrowest, side * scale)))
  return { width: within(width, widest), height: within(height, highest) }
}

function appendUrlParameter(url: string, parameter: string): string {
  return url && `${url}${url.includes('?') ? '&' : '?'}${parameter}`
}

/** A small still version from the storage: "x" fits the picture into the box, "y" covers it. */
export function imageThumbnailUrl(url: string, { width = 0, height = 0 }: Partial<Size>, pixelRatio = Math.min(devicePixelRatio, 2)): string {
  const isTall = width >= 1 && Math.trunc(height / width) >= longest
  // A very wide one fills its frame from top to bottom, and runs out of it at the sides.
  const length = height >= 1 ? Math.max(highest, (narrowest * width) / height) : highest
  const side = Math.min(largestVersion, Math.round(length * pixelRatio))
  return appendUrlParameter(url, `thumbnail=${side}${isTall ? 'y' : 'x'}${side}&imageView&tostatic=0`)
}
