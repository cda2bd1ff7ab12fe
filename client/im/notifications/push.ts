import { reaction } from 'mobx'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { youthMode } from '#im/youth-mode.ts'
import { closeNotifications, endPush, notificationPermission, subscribeToPush } from '#platform/notifications.ts'
import { language } from '#ui/language.ts'

/** While it is on, the service pushes what is new to this device whenever the app is closed or out of sight. */
class Push {
  isOn = false

  start(): void {
    im.on('onDataSync', () => void (this.isOn ? this.tellHidden() : this.turnOn()))
    document.addEventListener('visibilitychange', () => {
      void this.tellHidden()
      // What they tell of stands in the list now.
      if (document.visibilityState === 'visible') void closeNotifications()
    })
    // What is pushed speaks the language that was registered, and calls ring where they are taken.
    reaction(
      () => `${language.current} ${youthMode.isOn}`,
      () => {
        this.isOn = false
        void this.turnOn()
      },
    )
    if (im.status === 'logined') void this.turnOn()
  }

  /** Needs the permission to notify, and a browser whose maker can be reached; without them nothing happens. */
  async turnOn(): Promise<void> {
    if (notificationPermission() !== 'granted') return
    const { data: key } = await im.call('getPushKey')
    const subscription = key && (await subscribeToPush(key))
    if (!subscription) return
    const utcOffset = -new Date().getTimezoneOffset()
    const { code } = await im.call('registerPush', { ...subscription, language: language.current, utcOffset, rings: !youthMode.isOn })
    this.isOn = code === 0
    await this.tellHidden()
  }

  /** Whoever signs in next hears nothing that was meant for this account. */
  end(): void {
    if (notificationPermission() === 'granted') void endPush()
    this.isOn = false
  }

  private async tellHidden(): Promise<void> {
    if (this.isOn && im.status === 'logined') await im.call('setHidden', { isHidden: document.visibilityState === 'hidden' })
  }
}
export const push = new Push()
session.onReset(() => push.end())
