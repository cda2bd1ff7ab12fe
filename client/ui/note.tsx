import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './note.module.css'

/** A line at the top of a page that explains it. `amber`: an important one. */
export function Note({ amber, children }: { amber?: boolean; children: ReactNode }) {
  return (
    <p className={css.note} data-amber={amber || undefined}>
      <Info />
      {children}
    </p>
  )
}
