import { useState } from 'react'
import css from './viewer.module.css'

/** A thumbnail, displayed until the full picture is loaded. Displays nothing if it fails to load. */
export function Thumbnail({ src }: { src: string }) {
  const [isBroken, setBroken] = useState(false)
  return !isBroken && <img className={css.thumbnail} src={src} alt="" decoding="sync" draggable={false} onError={() => setBroken(true)} />
}
