import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import css from './note.module.css'

/** What a page is about, in a line at its top; amber where it matters to know. */
export function Note({ amber, children }: { amber?: boolean; children: ReactNode }) {
  return (
    <p className={css.note} data-amber={amber || undefined}>
      <Info />
      {children}
    </p>
  )
}
