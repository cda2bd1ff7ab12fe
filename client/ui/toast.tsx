import { makeAutoObservable, when } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import css from './toast.module.css'

type Look = 'plain' | 'alert'
interface Shown {
  text: string
  look: Look
  ms: number
  key: number
}

const fadeTime = 160

class Toasts {
  shown: Shown | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  #count = 0

  constructor() {
    makeAutoObservable(this)
  }

  show(text: string, look: Look, ms: number): void {
    clearTimeout(this.#timer)
    this.shown = { text, look, ms, key: this.#count++ }
    this.#timer = setTimeout(() => this.hide(), ms + fadeTime)
  }

  private hide(): void {
    this.shown = undefined
  }
}
const toasts = new Toasts()

/** Shows a short message near the top of the screen. A new one replaces it. */
export function showAppToast(message: string): void {
  const text = message.trim()
  // Chinese text takes longer to read than the same number of letters.
  const msToRead = text.length * (/\p{Script=Han}/u.test(text) ? 60 : 25)
  if (text) toasts.show(text, 'plain', Math.min(4000, 1600 + msToRead))
}

/** Resolves when no toast is visible. Dialogs wait for this, because a toast would cover them. */
export const waitUntilToastEnds = (): Promise<void> => when(() => !toasts.shown)

/** Shows a red message, such as after being signed out. If the app is hidden, waits until it is visible. */
export function showAlertBar(message: string): void {
  if (document.visibilityState === 'visible') toasts.show(message, 'alert', 4000)
  else document.addEventListener('visibilitychange', () => showAlertBar(message), { once: true })
}

export const ToastView = observer(function ToastView() {
  const { shown } = toasts
  // This element always exists, because screen readers announce only changes within existing elements.
  return <div role="status">{shown && <Toast key={shown.key} shown={shown} />}</div>
})

function Toast({ shown: { text, look, ms } }: { shown: Shown }) {
  const toast = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (toast.current) toast.current.style.top = `${findFreePosition(toast.current)}px`
  }, [])
  return (
    <div ref={toast} className={css.toast} data-look={look} style={{ animationDelay: `0ms, ${ms}ms` }}>
      {text}
    </div>
  )
}

const gap = 12

/**
 * Returns the highest free position, in pixels from the top, where the toast covers no form field and not the button that was
 * tapped.
 */
function findFreePosition({ offsetTop, offsetHeight: height }: HTMLElement): number {
  const room = visualViewport?.height ?? innerHeight
  const taken = [...document.querySelectorAll('form, label, input, textarea, button:focus')]
    .filter(element => !element.closest('[inert]'))
    .map(element => element.getBoundingClientRect())
  const isFree = (top: number) => top + height <= room - gap && taken.every(rect => rect.bottom <= top || rect.top >= top + height)
  const tops = [offsetTop, ...taken.map(({ bottom }) => bottom + gap).filter(top => top > offsetTop)]
  return tops.sort((a, b) => a - b).find(isFree) ?? offsetTop
}
