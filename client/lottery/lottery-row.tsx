import { Gift } from 'lucide-react'
import { makeAutoObservable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { ask } from '#net/backend.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Row } from '#ui/rows.tsx'
import { lotteryPage } from './pages.ts'

const t = texts({
  title: ['幸运抽奖', 'Lucky draw'],
  about: ['每天都有免费机会', 'A free one every day'],
})

class LotteryEntry {
  isOpen = true

  constructor() {
    makeAutoObservable(this)
  }

  /** The operator may close it. */
  async look(): Promise<void> {
    const { data } = await ask('GET /api/lottery/home')
    if (data) runInAction(() => (this.isOpen = data.enabled))
  }
}
export const lotteryEntry = new LotteryEntry()

/** The way there, while there is something to win. */
export const LotteryRow = observer(function LotteryRow() {
  return lotteryEntry.isOpen && <Row start={<Gift />} title={t.title} detail={t.about} onTap={() => void openPage(lotteryPage)} />
})
