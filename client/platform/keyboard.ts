import { makeAutoObservable, when } from 'mobx'
import { stored } from './storage.ts'

/** Browser bars that come and go are lower. */
const lowest = 140
const key = 'keyboard_height'

/** The phone's keyboard, as far as the browser lets it be seen: the space that it takes. */
class Keyboard {
  /** 0 while it is closed, and wherever real keys are used. */
  height = 0
  /** What it took the last time; 0 as long as none was seen. */
  usual = Number(stored.text(key)) || 0
  private tallest = 0
  private width = 0

  constructor() {
    makeAutoObservable<Keyboard, 'tallest' | 'width'>(this, { tallest: false, width: false })
  }

  readonly measure = (): void => {
    const { visualViewport: view } = window
    if (!view || view.scale > 1.01) return
    if (view.width !== this.width) this.tallest = 0
    this.width = view.width
    this.tallest = Math.max(this.tallest, view.height)
    const hidden = Math.round(this.tallest - view.height)
    this.height = hidden >= lowest ? hidden : 0
    this.fitPage(view)
    if (this.height === 0 || this.height === this.usual) return
    this.usual = this.height
    stored.setText(key, String(this.height))
  }

  /** After the keyboard has come, or would have. */
  async opened(): Promise<void> {
    if (matchMedia('(pointer: fine)').matches) return
    await when(() => this.height > 0, { timeout: 400 }).catch(() => {})
  }

  /** Some browsers lay the keyboard over the page: the page then shrinks to what is left. */
  private fitPage(view: VisualViewport): void {
    const isCovered = this.height > 0 && window.innerHeight - view.height >= lowest
    const { style } = document.documentElement
    if (isCovered) style.setProperty('--view-height', `${view.height}px`)
    else style.removeProperty('--view-height')
    if (isCovered) window.scrollTo(0, 0)
  }
}
export const keyboard = new Keyboard()

window.visualViewport?.addEventListener('resize', keyboard.measure)
keyboard.measure()
