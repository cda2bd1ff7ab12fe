import { Copy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { IconButton } from './button.tsx'
import { copy } from './copy.ts'
import css from './facts.module.css'
import { texts } from './language.ts'

const t = texts({ copy: ['复制', 'Copy'] })

/** One without a value is left out; `copied`: what is said once it is copied, where people need it elsewhere. */
export type Fact = readonly [label: string, value: ReactNode] | readonly [label: string, value: string | undefined, copied: string]

/** Small print: what is known of something, line by line. */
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
                  <IconButton label={t.copy} onTap={() => void copy(String(value), copied)}>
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
