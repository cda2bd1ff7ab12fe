import { observer } from 'mobx-react-lite'
import type { Choice } from './dialogs.tsx'
import css from './menu.module.css'
import { openOverlay, usePage } from './navigation.tsx'

/** Opens a small menu below the tapped button. Returns the chosen value, or `undefined`. */
export function openMenu<Value>(control: Element, choices: readonly Choice<Value>[]): Promise<Value | undefined> {
  const { right, bottom } = control.getBoundingClientRect()
  const place = { top: bottom + 6, right: window.innerWidth - right }
  return openOverlay<Value>('menu', <Menu choices={choices} place={place} />)
}

const Menu = observer(function Menu({ choices, place }: { choices: readonly Choice<unknown>[]; place: { top: number; right: number } }) {
  const page = usePage<unknown>()
  return (
    <div className={css.menu} style={place}>
      {choices.map(({ value, label, icon, danger }) => (
        <button type="button" key={label} data-danger={danger || undefined} onClick={() => page.close(value)}>
          {icon}
          {label}
        </button>
      ))}
    </div>
  )
})
