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

/** Short ones would hardly be hidden. */
const endsOf = (number: string) => (number.length < 6 ? number : masked(number, 1, 1, '***'))

/** The number that others find an account by, ready to be copied; or only its ends, where strangers are shown to everybody. */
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
