const maxWidth = 200
const maxHeight = 240
const minSide = 72
/** The long side divided by the short side. Longer pictures are cropped. */
const maxRatio = 2.5
/** From this ratio on, the server crops the thumbnail, so that hidden parts are not downloaded. */
const serverCropRatio = 5
/** Pixels. The server makes no larger thumbnails. */
const largestThumbnail = 1080

interface Size {
  width: number
  height: number
}

/** The size at which a picture is shown. It is known before the picture has loaded, so the list does not jump. */
export function pictureSize({ width = 0, height = 0 }: Partial<Size>): Size {
  if (width < 1 || height < 1) return { width: 160, height: 160 }
  const scale = Math.min(maxWidth / width, maxHeight / height, 1)
  const drawn = { width: width * scale, height: height * scale }
  const side = (own: number, other: number) => Math.round(Math.max(minSide, own, other / maxRatio))
  return { width: side(drawn.width, drawn.height), height: side(drawn.height, drawn.width) }
}

function appendUrlParameter(url: string, parameter: string): string {
  return url && `${url}${url.includes('?') ? '&' : '?'}${parameter}`
}

/** URL of a still thumbnail, sharp at the size shown. "300x200" fits the picture into this box, and "300y200" crops it. */
export function imageThumbnailUrl(url: string, { width = 0, height = 0 }: Partial<Size>, pixelRatio = Math.min(devicePixelRatio, 2)): string {
  const frame = pictureSize({ width, height })
  const pixels = (length: number) => Math.min(largestThumbnail, Math.round(length * pixelRatio))
  const [short = 0, long = 0] = [width, height].sort((a, b) => a - b)
  const isCut = short >= 1 && Math.trunc(long / short) >= serverCropRatio
  const side = pixels(short >= 1 ? long * Math.max(frame.width / width, frame.height / height) : maxHeight)
  const box = isCut ? `${pixels(frame.width)}y${pixels(frame.height)}` : `${side}x${side}`
  return appendUrlParameter(url, `thumbnail=${box}&imageView&tostatic=0`)
}
