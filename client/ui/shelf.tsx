import type { ReactNode } from 'react'
import { Chip } from './chip.tsx'
import css from './shelf.module.css'

interface ShelfProps<Id> {
  /** Without an `id`: everything. */
  categories: readonly { id?: Id; name: string }[]
  chosen: Id | undefined
  onChoose: (id: Id | undefined) => void
  /** Buttons, and whatever is to be said of all of them. */
  children: ReactNode
}

/** Cards of what is for sale, two side by side, and the categories to look in. */
export function Shelf<Id extends string | number>({ categories, chosen, onChoose, children }: ShelfProps<Id>) {
  return (
    <>
      {categories.length > 1 && (
        <div className={css.categories}>
          {categories.map(({ id, name }) => (
            <Chip key={name} on={id === chosen} onTap={() => onChoose(id)}>
              {name}
            </Chip>
          ))}
        </div>
      )}
      <div className={css.shelf}>{children}</div>
    </>
  )
}
