import type { ReactNode } from 'react'
import { Card } from './rows.tsx'
import css from './tips.module.css'

/** A card with hints, one for each line of text. */
export const Tips = ({ title, children }: { title: ReactNode; children: string }) => (
  <Card title={title}>
    <TipList>{children}</TipList>
  </Card>
)

export const TipList = ({ children }: { children: string }) => (
  <ul className={css.tips}>
    {children.split('\n').map(tip => (
      <li key={tip}>{tip}</li>
    ))}
  </ul>
)
