import { ImageOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { brokenPictures } from '#ui/broken-pictures.ts'

/** Small, and without movement, for where there are many. */
export const StillSticker = observer(function StillSticker({ url }: { url: string }) {
  const address = `${url}?thumbnail=180x180&imageView&tostatic=1`
  if (!url || brokenPictures.has(address)) return <ImageOff />
  return <img src={address} alt="" loading="lazy" decoding="async" draggable={false} onError={() => brokenPictures.add(address)} />
})
