import type { ComponentProps, ReactNode } from 'react'
import { Button } from './button.tsx'
import css from './foot.module.css'

/** What a page is for, always in reach of the thumb: goes into the page's `footer`. */
export function Foot({ note, children }: { note?: ReactNode; children: ReactNode }) {
  return (
    <div className={css.foot}>
      {note && <p>{note}</p>}
      {children}
    </div>
  )
}

/** The same, where it is one button alone. */
export function FootButton(props: Omit<ComponentProps<typeof Button>, 'wide'>) {
  return (
    <Foot>
      <Button wide {...props} />
    </Foot>
  )
}
