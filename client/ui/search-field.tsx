import { CircleX, Search } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { texts } from './language.ts'
import css from './search-field.module.css'

const t = texts({ clear: ['清除', 'Clear'] })

interface SearchFieldProps {
  value: string
  onChange: (text: string) => void
  placeholder: string
  /** Called by the search key of the keyboard, which also closes the keyboard. */
  onSearch?: () => void
  /** Whether the field has the focus when the page opens. False on pages where most people choose from a list. */
  autoFocus?: boolean
}

export const SearchField = observer(function SearchField({ value, onChange, placeholder, onSearch, autoFocus = true }: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <form
      className={css.field}
      onSubmit={event => {
        event.preventDefault()
        input.current?.blur()
        onSearch?.()
      }}
    >
      <Search />
      <input
        ref={input}
        autoFocus={autoFocus}
        type="search"
        enterKeyHint="search"
        autoComplete="off"
        maxLength={64}
        placeholder={placeholder}
        aria-label={placeholder}
        value={value}
        onChange={event => onChange(event.target.value)}
      />
      {value && (
        <button
          type="button"
          aria-label={t.clear}
          onClick={() => {
            onChange('')
            input.current?.focus()
          }}
        >
          <CircleX />
        </button>
      )}
    </form>
  )
})
