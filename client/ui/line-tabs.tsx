import { Badge } from './badge.tsx'
import css from './line-tabs.module.css'

interface Tab<Key> {
  key: Key
  label: string
  /** New items, shown as a red badge. */
  count?: number
  /** All items, shown as a grey number. Hidden at 0. */
  total?: number
}

interface LineTabsProps<Key> {
  tabs: readonly Tab<Key>[]
  current: Key
  onPick: (key: Key) => void
  /** The tabs replace the title in the title bar. */
  inBar?: boolean
}

/** Tabs that switch between lists. The current one is underlined. */
export function LineTabs<Key extends string>({ tabs, current, onPick, inBar }: LineTabsProps<Key>) {
  return (
    <div className={css.tabs} data-in-bar={inBar || undefined} role="tablist">
      {tabs.map(({ key, label, count = 0, total = 0 }) => (
        <button type="button" key={key} role="tab" aria-selected={key === current} onClick={() => onPick(key)}>
          {label}
          {total > 0 && <small>{total < 100 ? total : '99+'}</small>}
          <Badge count={count} />
        </button>
      ))}
    </div>
  )
}
