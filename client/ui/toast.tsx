import { makeAutoObservable, when } from 'mobx'
import { observer } from 'mobx-react-lite'
import css from './toast.module.css'

type Look = 'plain' | 'alert'
interface Shown {
  text: string
  look: Look
  key: number
}

class Toasts {
  shown: Shown | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  #count = 0

  constructor() {
    makeAutoObservable(this)
  }

  show(text: string, look: Look, ms: number): void {
    clearTimeout(this.#timer)
    this.shown = { text, look, key: this.#count++ }
    this.#timer = setTimeout(() => this.hide(), ms)
  }

  private hide(): void {
    this.shown = undefined
  }
}
const toasts = new Toasts()

/** A short message in the middle; a newer one takes its place. Blanks alone show nothing. */
export function showAppToast(message: string): void {
  const text = message.trim()
  // A Chinese character says as much as several letters.
  const msToRead = text.length * (/\p{Script=Han}/u.test(text) ? 60 : 25)
  if (text) toasts.show(text, 'plain', Math.min(4000, 1600 + msToRead))
}

/** For what would lie beneath the message. */
export const toastGone = (): Promise<void> => when(() => !toasts.shown)

/** A red bar at the foot, for what ended the person's work. */
export function showAlertBar(message: string): void {
  toasts.show(message, 'alert', 4000)
}

export const ToastView = observer(function ToastView() {
  const { shown } = toasts
  if (!shown) return null
  return (
    <div className={css.place} data-look={shown.look}>
      <div key={shown.key} className={css.toast} role="status">
        {shown.text}
      </div>
    </div>
  )
})
