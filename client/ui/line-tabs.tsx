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
}

/** Lists that lie side by side. */
export function LineTabs<Key extends string>({ tabs, current, onPick }: LineTabsProps<Key>) {
  return (
    <div className={css.tabs} role="tablist">
      {tabs.map(({ key, label, count = 0 }) => (
        <button type="button" key={key} role="tab" aria-selected={key === current} onClick={() => onPick(key)}>
          {label}
          <Badge count={count} />
        </button>
      ))}
    </div>
  )
}
