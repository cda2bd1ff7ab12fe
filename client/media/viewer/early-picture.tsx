import { useState } from 'react'
import css from './viewer.module.css'

/** Is seen until the whole has come. One that does not load leaves its place empty. */
export function EarlyPicture({ src }: { src: string }) {
  const [isBroken, setBroken] = useState(false)
  return !isBroken && <img className={css.early} src={src} alt="" decoding="sync" draggable={false} onError={() => setBroken(true)} />
}
