import type { ReactNode } from 'react'
import { Card } from './rows.tsx'
import css from './tips.module.css'

/** A card with hints, one for each line of text. */
export function Tips({ title, children }: { title: ReactNode; children: string }) {
  return (
    <Card title={title}>
      <ul className={css.tips}>
        {children.split('\n').map(tip => (
          <li key={tip}>{tip}</li>
        ))}
      </ul>
    </Card>
  )
}
