import type { ReactNode } from 'react'
import { Chip } from './chip.tsx'
import css from './shelf.module.css'

interface ShelfProps<Id> {
  /** The category without an `id` shows everything. */
  categories: readonly { id?: Id; name: string }[]
  chosen: Id | undefined
  onChoose: (id: Id | undefined) => void
  /** Buttons are displayed as cards in two columns. Other elements take the full width. */
  children: ReactNode
}

/** Products in two columns, with a row of categories above them. */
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
