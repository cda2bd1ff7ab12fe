import { Badge } from './badge.tsx'
import css from './line-tabs.module.css'

interface Tab<Key> {
  key: Key
  label: string
  count?: number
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
      {tabs.map(({ key, label, count = 0 }) => (
        <button type="button" key={key} role="tab" aria-selected={key === current} onClick={() => onPick(key)}>
          {label}
          <Badge count={count} />
        </button>
      ))}
    </div>
  )
}
