import type { ReactNode } from 'react'
import { Card } from './rows.tsx'
import css from './tips.module.css'

/** What is good to know, at the foot of a form: each line is one. */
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
