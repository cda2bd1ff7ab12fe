import { SwipeAction } from 'antd-mobile'
import type { ReactNode } from 'react'

export interface SwipeChoice {
  label: string
  colour: 'brand' | 'danger' | 'quiet'
  onTap: () => void
}

const colours = { brand: 'var(--brand)', danger: 'var(--danger)', quiet: 'var(--text-3)' }

/** A row that uncovers its actions when it is pulled to the left. */
export function SwipeRow({ choices, children }: { choices: readonly SwipeChoice[]; children: ReactNode }) {
  return (
    <SwipeAction rightActions={choices.map(({ label, colour, onTap }) => ({ key: label, text: label, color: colours[colour], onClick: onTap }))}>
      {children}
    </SwipeAction>
  )
}
