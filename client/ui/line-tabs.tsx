import { Badge } from './badge.tsx'
import css from './line-tabs.module.css'

interface Tab<Key> {
  key: Key
  label: string
  /** What is new there. */
  count?: number
  /** How much there is: quiet, and nothing at 0. */
  size?: number
}

interface LineTabsProps<Key> {
  tabs: readonly Tab<Key>[]
  current: Key
  onPick: (key: Key) => void
  /** They stand in the title bar, in place of a title. */
  inBar?: boolean
}

/** Lists that lie side by side. */
export function LineTabs<Key extends string>({ tabs, current, onPick, inBar }: LineTabsProps<Key>) {
  return (
    <div className={css.tabs} data-in-bar={inBar || undefined} role="tablist">
      {tabs.map(({ key, label, count = 0, size = 0 }) => (
        <button type="button" key={key} role="tab" aria-selected={key === current} onClick={() => onPick(key)}>
          {label}
          {size > 0 && <small>{size < 100 ? size : '99+'}</small>}
          <Badge count={count} />
        </button>
      ))}
    </div>
  )
}
