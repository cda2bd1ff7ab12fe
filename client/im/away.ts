import { makeAutoObservable, reaction } from 'mobx'
import { showAppToast } from '#ui/toast.tsx'
import { imTexts } from './failure-text.ts'
import { im } from './sdk/im.ts'
import type { Im, LoginStatus } from './sdk/types.ts'

/** Most connections come back before anybody would notice. */
const noticedAfter = 1000

export class Away {
  /** The connection is away for so long that people should know. */
  isNoticed = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(service: Pick<Im, 'status'> = im) {
    makeAutoObservable(this)
    reaction(
      () => service.status,
      status => this.follow(status),
      { fireImmediately: true },
    )
  }

  private follow(status: LoginStatus): void {
    clearTimeout(this.#timer)
    if (status === 'connecting') this.#timer = setTimeout(() => this.notice(), noticedAfter)
    else this.isNoticed = false
  }

  private notice(): void {
    this.isNoticed = true
  }
}
export const away = new Away()

/** Before something begins that would only fail at its end, and take with it what was filled in: says so when there is no network. */
export function requireNetwork(): boolean {
  if (away.isNoticed) showAppToast(imTexts.noNetwork)
  return !away.isNoticed
}
