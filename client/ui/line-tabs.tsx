import { Badge } from './badge.tsx'
import css from './tabs.module.css'

interface Tab<Key> {
  key: Key
  label: string
  count?: number
}

/** A few equal parts of one page, side by side under its title. */
export function Tabs<Key extends string>({ tabs, current, onPick }: { tabs: readonly Tab<Key>[]; current: Key; onPick: (key: Key) => void }) {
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
