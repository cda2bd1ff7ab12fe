import { observer } from 'mobx-react-lite'
import type { ComponentProps, ReactNode } from 'react'
import { brokenPictures } from './broken-pictures.ts'

interface PictureProps extends Omit<ComponentProps<'img'>, 'onError'> {
  /** Shown if there is no picture, or if it fails to load. */
  fallback?: ReactNode
}

export const Picture = observer(function Picture({ src, alt = '', fallback = null, ...rest }: PictureProps) {
  if (!src || brokenPictures.has(src)) return fallback
  return <img decoding="async" draggable={false} {...rest} src={src} alt={alt} onError={() => brokenPictures.add(src)} />
})
