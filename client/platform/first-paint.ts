import { pause } from './pause.ts'

/** Milliseconds that work waits at most, because the first paint may never come, such as in a hidden tab. */
const timeout = 1000

let end = () => {}
const drawn = new Promise<void>(resolve => {
  end = resolve
})
let over: Promise<unknown> = Promise.resolve()

/**
 * Delays expensive work at the start until the app has displayed its stored content. Such work awaits `over`, which resolves
 * immediately if nothing is stored.
 */
export const firstPaint = {
  begin(): void {
    over = Promise.race([drawn, pause(timeout)])
  },
  end: () => end(),
  get over() {
    return over
  },
}
