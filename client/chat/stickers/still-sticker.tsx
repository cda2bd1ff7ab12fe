import { ImageOff } from 'lucide-react'
import { Picture } from '#ui/picture.tsx'

/** A small version without animation, for lists of stickers. */
export function StillSticker({ url }: { url: string }) {
  return <Picture src={url && `${url}?thumbnail=180x180&imageView&tostatic=1`} loading="lazy" fallback={<ImageOff />} />
}
