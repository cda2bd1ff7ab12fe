import { pause } from './pause.ts'

/** A page that lies in the background, or under an advert, is not waited for any longer. */
const patience = 1000

let end = () => {}
const drawn = new Promise<void>(resolve => {
  end = resolve
})
let over: Promise<unknown> = Promise.resolve()

/** When there is something to show at once, whatever takes a slow phone long waits until that is drawn. */
export const firstPaint = {
  begin(): void {
    over = Promise.race([drawn, pause(patience)])
  },
  end: () => end(),
  get over() {
    return over
  },
}
