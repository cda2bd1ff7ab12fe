import { Copy } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { masked } from '#common/masks.ts'
import { copyToClipboard } from '#ui/copy.ts'
import { texts } from '#ui/language.ts'
import css from './account-number.module.css'
import { people } from './people.ts'

const t = texts({
  account: ['账号：', 'Account: '],
  copy: ['复制账号', 'Copy account'],
  copied: ['账号已复制', 'Account copied'],
})

/** Hides the middle of a number. Numbers below six digits stay as they are: a mask would hide almost nothing. */
const endsOf = (number: string) => (number.length < 6 ? number : masked(number, 1, 1, '***'))

/**
 * Shows an account's number, with a button that copies it. `discreet`: shows only its ends, for pages on which strangers
 * appear.
 */
export const AccountNumber = observer(function AccountNumber({ accountId, discreet }: { accountId: string; discreet?: boolean }) {
  const number = people.numberOf(accountId)
  return (
    <span className={css.account}>
      {t.account}
      <span>{discreet ? endsOf(number) : number}</span>
      {!discreet && (
        <button type="button" aria-label={t.copy} title={t.copy} onClick={() => void copyToClipboard(number, t.copied)}>
          <Copy />
        </button>
      )}
    </span>
  )
})
