import { makeAutoObservable, when } from 'mobx'
import { stored } from './storage.ts'

/** Pixels. If less of the page is hidden, it is by the browser's own bars, not by a keyboard. */
const lowestKeyboard = 140
const key = 'keyboard_height'

interface View {
  width: number
  height: number
}

/** Measures the phone's on-screen keyboard by the height that it takes from the page. */
export class Keyboard {
  /** Pixels. 0 while the keyboard is closed, or if there is a real one. */
  height = 0
  /** Last known height in pixels, or 0. */
  lastHeight = Number(stored.text(key)) || 0
  #whole: View = { width: 0, height: 0 }
  #last = 0

  constructor() {
    makeAutoObservable(this)
  }

  /**
   * Called when the visible part of the page changes. If it shrinks while no text field has the focus, the window was resized,
   * and no keyboard has opened.
   */
  measure({ width, height }: View, isTyping: boolean): void {
    const isAnotherWindow = width !== this.#whole.width || (height < this.#last && !isTyping)
    if (isAnotherWindow || height > this.#whole.height) this.#whole = { width, height }
    this.#last = height
    const hidden = Math.round(this.#whole.height - height)
    this.height = hidden >= lowestKeyboard ? hidden : 0
    if (this.height === 0 || !isTyping) return
    this.lastHeight = this.height
    stored.setText(key, String(this.height))
  }

  /** Resolves when the keyboard is open, or after 400 ms if none appears. */
  async opened(): Promise<void> {
    if (hasMouse()) return
    await when(() => this.height > 0, { timeout: 400 }).catch(() => {})
  }
}
export const keyboard = new Keyboard()

/** Whether the device has a mouse, and so probably a real keyboard. */
export const hasMouse = () => matchMedia('(pointer: fine)').matches

/** Whether the enter key was pressed, and not used to finish a word of an input method. */
export const isEnter = ({ key, keyCode, isComposing }: KeyboardEvent): boolean =>
  // Safari has ended the composition before this event, and only changes the key code.
  key === 'Enter' && !isComposing && keyCode !== 229

/** Whether a text field has the focus. */
export const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable]') ?? false

function look(view: VisualViewport): void {
  if (view.scale > 1.01) return
  keyboard.measure(view, isTyping() && !hasMouse())
  fitPage(view)
}

/** Some browsers open the keyboard on top of the page. Reduces the page to the visible height. */
function fitPage(view: VisualViewport): void {
  const { style } = document.documentElement
  // Needs no space for the phone's home indicator while the keyboard is there.
  style.setProperty('--safe-bottom', keyboard.height > 0 ? '0px' : '')
  style.setProperty('--view-height', isCovered(view) ? `${view.height}px` : '')
  if (!isCovered(view)) return
  window.scrollTo(0, 0)
  document.activeElement?.scrollIntoView({ block: 'nearest' })
}

const isCovered = (view: VisualViewport) => keyboard.height > 0 && window.innerHeight - view.height >= lowestKeyboard

const view = globalThis.visualViewport
if (view) {
  view.addEventListener('resize', () => look(view))
  // iPhones move the page up for the keyboard, often only after the resize, and let people drag it.
  view.addEventListener('scroll', () => view.scale <= 1.01 && isCovered(view) && window.scrollTo(0, 0))
  look(view)
}
