import { pause } from './pause.ts'

/** Milliseconds. The first paint may never come, as in a hidden tab or below an advert. */
const timeout = 1000

let end = () => {}
const drawn = new Promise<void>(resolve => {
  end = resolve
})
let over: Promise<unknown> = Promise.resolve()

/**
 * Delays expensive work at the start of the app until the first content is on the screen. Such work waits for `over`. If the
 * device has no content stored, nothing is delayed.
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
