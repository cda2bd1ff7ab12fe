import { ArrowDownLeft, ArrowUpRight } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { Asset } from '#common/ledger.ts'
import type { AssetRecord } from '#common/wallet.ts'
import { texts } from '#ui/language.ts'
import { Row } from '#ui/rows.tsx'
import { showChinaTime } from '#ui/time.ts'
import css from './asset-record-row.module.css'

const t = texts({
  income: ['入账', 'Income'],
  expense: ['出账', 'Spent'],
  COIN: [(balance: number) => `剩余 ${balance}`, balance => `${balance} left`],
  EXP: [(balance: number) => `累计 ${balance}`, balance => `Total ${balance}`],
})

/** A change of the person's coins or experience, and the balance after it. */
export const AssetRecordRow = observer(function AssetRecordRow({ asset, record }: { asset: Asset; record: AssetRecord }) {
  const { title, amount, balanceAfter, createTime } = record
  const isIncome = amount > 0
  return (
    <Row
      start={
        <i className={css.icon} data-income={isIncome || undefined}>
          {isIncome ? <ArrowDownLeft /> : <ArrowUpRight />}
        </i>
      }
      title={title}
      detail={
        <>
          {isIncome ? t.income : t.expense} <time>{showChinaTime(createTime, 0, 16)}</time>
        </>
      }
      end={
        <span className={css.sums}>
          <b>{isIncome ? `+${amount}` : amount}</b>
          <small>{t[asset](balanceAfter)}</small>
        </span>
      }
    />
  )
})
