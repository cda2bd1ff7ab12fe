import { Copy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { IconButton } from './button.tsx'
import { copyToClipboard } from './copy.ts'
import css from './facts.module.css'
import { texts } from './language.ts'

const t = texts({ copy: ['复制', 'Copy'] })

/** A row. Rows without a value are left out. `copied`: adds a button that copies the value, and then shows this message. */
export type Fact = readonly [label: string, value: ReactNode] | readonly [label: string, value: string | undefined, copied: string]

/** A small table of details, such as those of an order. */
export const Facts = observer(function Facts({ facts }: { facts: readonly Fact[] }) {
  return (
    <dl className={css.facts}>
      {facts.map(
        ([label, value, copied]) =>
          value && (
            <div key={label}>
              <dt>{label}</dt>
              <dd>
                {value}
                {copied && (
                  <IconButton label={t.copy} onTap={() => void copyToClipboard(String(value), copied)}>
                    <Copy />
                  </IconButton>
                )}
              </dd>
            </div>
          ),
      )}
    </dl>
  )
})
