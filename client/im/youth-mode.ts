import { makeAutoObservable } from 'mobx'
import { stored } from '#platform/storage.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({ closed: ['青少年模式已打开，暂时不能使用', 'Youth mode is on, and keeps this closed'] })

const storageKey = 'teen_mode_enabled'

/** A mode in which a parent blocks calls, entertainment and purchases on this device, whichever account is signed in. */
class YouthMode {
  isOn = stored.flag(storageKey)

  constructor() {
    makeAutoObservable(this)
    stored.onChangedElsewhere(new RegExp(`^(${storageKey})$`), () => this.update())
  }

  /** Returns false in youth mode, and shows a toast. Has to be called before everything that the mode blocks. */
  allows(): boolean {
    if (this.isOn) showAppToast(t.closed)
    return !this.isOn
  }

  turn(on: boolean): void {
    stored.setFlag(storageKey, on)
    this.update()
  }

  private update(): void {
    this.isOn = stored.flag(storageKey)
  }
}
export const youthMode = new YouthMode()
