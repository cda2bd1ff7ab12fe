const compressible = ['image/jpeg', 'image/png', 'image/webp']
const smallEnough = 350 * 1024
const shortSide = 1440

/** A smaller JPEG of a large picture, upright and without the camera's notes; the file itself when that gains nothing. */
export async function compressImageForUpload(file: Blob): Promise<Blob> {
  if (!compressible.includes(file.type) || file.size <= smallEnough) return file
  const smaller = await toJpeg(file)
  return smaller && smaller.size > 0 && smaller.size < file.size ? smaller : file
}

/** Scaled down until the short side is what is asked for, never up. */
export function fittedSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, shortSide / Math.min(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** As every phone can show it; nothing when this one cannot read it. */
export async function toJpeg(file: Blob): Promise<Blob | undefined> {
  const picture = await createImageBitmap(file).catch(() => undefined)
  if (!picture) return undefined
  const canvas = document.createElement('canvas')
  Object.assign(canvas, fittedSize(picture.width, picture.height))
  const context = canvas.getContext('2d')
  if (!context) return undefined
  // JPEG knows no transparency: without a ground it turns black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  return new Promise(resolve => canvas.toBlob(blob => resolve(blob ?? undefined), 'image/jpeg', 0.82))
}
