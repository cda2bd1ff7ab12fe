import { makeAutoObservable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { im } from '#im/sdk/im.ts'
import { ask } from '#net/backend.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import css from './lottery-entry.module.css'
import { lotteryPage } from './pages.ts'

const t = texts({ draw: ['抽奖', 'Draw'] })

/** Knows whether the operator has opened the lottery. Asks the server when `isOpen` is first read. */
class LotteryStatus {
  private known = false
  #asked = false

  constructor() {
    makeAutoObservable(this)
    const reload = () => this.#asked && void this.load()
    im.on('onDataSync', reload)
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && reload())
  }

  get isOpen(): boolean {
    if (!this.#asked) void Promise.resolve().then(() => this.load())
    return this.known
  }

  async load(): Promise<void> {
    this.#asked = true
    const { data } = await ask('GET /api/lottery/home')
    if (data) runInAction(() => (this.known = data.enabled))
  }
}
const lotteryStatus = new LotteryStatus()

/** The button that opens the lottery. Hidden while the lottery is closed. */
export const LotteryEntry = observer(function LotteryEntry() {
  const open = async () => {
    await openPage(lotteryPage)
    await lotteryStatus.load()
  }
  return (
    lotteryStatus.isOpen && (
      <button type="button" className={css.entry} onClick={() => void open()}>
        <i />
        {t.draw}
      </button>
    )
  )
})
