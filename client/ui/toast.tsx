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

/** A short message over the title; a newer one takes its place. Blanks alone show nothing. */
export function showAppToast(message: string): void {
  const text = message.trim()
  // A Chinese character says as much as several letters.
  const msToRead = text.length * (/\p{Script=Han}/u.test(text) ? 60 : 25)
  if (text) toasts.show(text, 'plain', Math.min(4000, 1600 + msToRead))
}

/** For what would lie beneath the message. */
export const toastGone = (): Promise<void> => when(() => !toasts.shown)

/** A red bar at the foot, for what ended the person's work; it waits for them when they look at something else. */
export function showAlertBar(message: string): void {
  if (document.visibilityState === 'visible') toasts.show(message, 'alert', 4000)
  else document.addEventListener('visibilitychange', () => showAlertBar(message), { once: true })
}

export const ToastView = observer(function ToastView() {
  const { shown } = toasts
  // Screen readers only tell what comes into a place that was there before.
  return <div role="status">{shown && <Toast key={shown.key} shown={shown} />}</div>
})

function Toast({ shown: { text, look, ms } }: { shown: Shown }) {
  const toast = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (toast.current && look === 'plain') toast.current.style.top = `${freeTop(toast.current)}px`
  }, [look])
  return (
    <div ref={toast} className={css.toast} data-look={look} style={{ animationDelay: `0ms, ${ms}ms` }}>
      {text}
    </div>
  )
}

const gap = 12

/** What one has just done appears further down. Where the title is, or beneath it, nothing of a form is covered, nor what was pressed last. */
function freeTop({ offsetTop, offsetHeight: height }: HTMLElement): number {
  const room = visualViewport?.height ?? innerHeight
  const taken = [...document.querySelectorAll('form, label, input, textarea, button:focus')]
    .filter(element => !element.closest('[inert]'))
    .map(element => element.getBoundingClientRect())
  const isFree = (top: number) => top + height <= room - gap && taken.every(rect => rect.bottom <= top || rect.top >= top + height)
  const tops = [offsetTop, ...taken.map(({ bottom }) => bottom + gap).filter(top => top > offsetTop)]
  return tops.sort((a, b) => a - b).find(isFree) ?? offsetTop
}
