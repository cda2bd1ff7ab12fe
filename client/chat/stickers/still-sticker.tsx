import { ImageOff } from 'lucide-react'
import { Picture } from '#ui/picture.tsx'

/** Small, and without movement, for where there are many. */
export function StillSticker({ url }: { url: string }) {
  return <Picture src={url && `${url}?thumbnail=180x180&imageView&tostatic=1`} loading="lazy" instead={<ImageOff />} />
}
