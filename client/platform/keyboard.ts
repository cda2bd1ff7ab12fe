import { makeAutoObservable, when } from 'mobx'
import { stored } from './storage.ts'

/** Browser bars that come and go are lower. */
const lowest = 140
const key = 'keyboard_height'

interface View {
  width: number
  height: number
}

/** The phone's keyboard, as far as the browser lets it be seen: the space that it takes. */
export class Keyboard {
  /** 0 while it is closed, and wherever real keys are used. */
  height = 0
  /** What it took the last time; 0 as long as none was seen. */
  usual = Number(stored.text(key)) || 0
  #whole: View = { width: 0, height: 0 }
  #last = 0

  constructor() {
    makeAutoObservable(this)
  }

  /** The visible part of the page has changed. It shrinks for other reasons too, but then nobody is typing. */
  measure({ width, height }: View, isTyping: boolean): void {
    const isAnotherWindow = width !== this.#whole.width || (height < this.#last && !isTyping)
    if (isAnotherWindow || height > this.#whole.height) this.#whole = { width, height }
    this.#last = height
    const hidden = Math.round(this.#whole.height - height)
    this.height = hidden >= lowest ? hidden : 0
    if (this.height === 0 || !isTyping) return
    this.usual = this.height
    stored.setText(key, String(this.height))
  }

  /** After the keyboard has come, or would have. */
  async opened(): Promise<void> {
    if (hasKeys()) return
    await when(() => this.height > 0, { timeout: 400 }).catch(() => {})
  }
}
export const keyboard = new Keyboard()

/** Keys that can be felt, as on a desk. */
export const hasKeys = () => matchMedia('(pointer: fine)').matches

/** A field has the focus. */
export const isTyping = () => document.activeElement?.matches('input, textarea, [contenteditable]') ?? false

function look(view: VisualViewport): void {
  if (view.scale > 1.01) return
  keyboard.measure(view, isTyping() && !hasKeys())
  fitPage(view)
}

/** Some browsers lay the keyboard over the page: the page then shrinks to what is left. */
function fitPage(view: VisualViewport): void {
  const isCovered = keyboard.height > 0 && window.innerHeight - view.height >= lowest
  const { style } = document.documentElement
  if (isCovered) style.setProperty('--view-height', `${view.height}px`)
  else style.removeProperty('--view-height')
  if (!isCovered) return
  window.scrollTo(0, 0)
  document.activeElement?.scrollIntoView({ block: 'nearest' })
}

const view = globalThis.visualViewport
if (view) {
  view.addEventListener('resize', () => look(view))
  look(view)
}
