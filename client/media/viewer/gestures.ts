import { closeUpScale, fitInto, type Place, type Point, type Size, settle, wholePicture, zoomAt } from './zoom.ts'

/** What the view draws: the strip of pictures, the one on top, and how far it is pulled down. */
export interface Drawing {
  place: Place
  swipe: number
  pull: Point
  /** The fingers are off: it glides to where it belongs. */
  gliding: boolean
}

interface Surroundings {
  view(): Size
  /** Natural size of the shown picture, once it is known. */
  picture(): Size | undefined
  /** Which neighbours there are to swipe to. */
  hasNeighbour(step: 1 | -1): boolean
  draw(drawing: Drawing): void
  turn(step: 1 | -1): void
  close(): void
}

type Mode = 'none' | 'undecided' | 'pan' | 'swipe' | 'pull' | 'pinch'

const decidedAfter = 8
const doubleTapWithin = 260
const flick = 0.4

/** Turns fingers into zooming, turning pages and closing. Points count from the middle of the view. */
export class Gestures {
  private readonly fingers = new Map<number, Point>()
  private mode: Mode = 'none'
  private place: Place = wholePicture
  private start = { at: 0, finger: { x: 0, y: 0 }, place: wholePicture, spread: 1 }
  private way: Point = { x: 0, y: 0 }
  private tap: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly around: Surroundings) {}

  down(id: number, point: Point): void {
    this.fingers.set(id, point)
    if (this.fingers.size > 2) return
    if (this.fingers.size === 2 && (this.mode === 'swipe' || this.mode === 'pull')) return
    this.begin(this.fingers.size === 2 ? 'pinch' : 'undecided')
  }

  move(id: number, point: Point): void {
    if (!this.fingers.has(id)) return
    this.fingers.set(id, point)
    const { middle, spread } = this.grip()
    this.way = { x: middle.x - this.start.finger.x, y: middle.y - this.start.finger.y }
    if (this.mode === 'undecided' && Math.hypot(this.way.x, this.way.y) > decidedAfter) this.mode = this.decide()
    if (this.mode === 'pinch') {
      const scale = Math.max(0.6, (this.start.place.scale * spread) / this.start.spread)
      const zoomed = zoomAt(this.start.place, this.start.finger, scale)
      this.place = { scale, x: zoomed.x + this.way.x, y: zoomed.y + this.way.y }
    }
    if (this.mode === 'pan')
      this.place = this.settled({ ...this.start.place, x: this.start.place.x + this.way.x, y: this.start.place.y + this.way.y })
    this.draw(false)
  }

  up(id: number): void {
    if (!this.fingers.delete(id)) return
    if (this.fingers.size > 0) {
      // One finger of a pinch stays and moves the picture on.
      if (this.mode === 'pinch') this.begin('pan')
      return
    }
    const mode = this.mode
    this.mode = 'none'
    if (mode === 'undecided') this.tapped(this.start.finger)
    else if (mode === 'pull' && this.isThrown(this.way.y, 120)) this.around.close()
    else if (mode === 'swipe' && this.isThrown(Math.abs(this.way.x), this.around.view().width / 4)) this.turn(this.way.x < 0 ? 1 : -1)
    else this.glideHome()
  }

  turn(step: 1 | -1): void {
    if (this.around.hasNeighbour(step)) {
      this.place = wholePicture
      this.around.turn(step)
    }
    this.glideHome()
  }

  /** The system took the fingers away. */
  cancel(): void {
    this.fingers.clear()
    this.mode = 'none'
    this.glideHome()
  }

  dispose(): void {
    clearTimeout(this.tap)
  }

  private isThrown(way: number, farEnough: number): boolean {
    return way > farEnough || way / Math.max(1, Date.now() - this.start.at) > flick
  }

  private glideHome(): void {
    this.place = this.settled(this.place)
    this.draw(true)
  }

  private begin(mode: Mode): void {
    const { middle, spread } = this.grip()
    this.mode = mode
    this.way = { x: 0, y: 0 }
    this.start = { at: Date.now(), finger: middle, place: this.place, spread }
  }

  private decide(): Mode {
    const { x, y } = this.way
    const sideways = Math.abs(x) > Math.abs(y)
    if (this.place.scale <= 1) return sideways ? 'swipe' : 'pull'
    // At its edge a zoomed picture gives way to its neighbour.
    const moved = this.settled({ ...this.place, x: this.place.x + x })
    return sideways && Math.abs(moved.x - this.place.x) < 1 ? 'swipe' : 'pan'
  }

  private tapped(point: Point): void {
    if (this.tap === undefined) {
      this.tap = setTimeout(() => {
        this.tap = undefined
        this.around.close()
      }, doubleTapWithin)
      return
    }
    clearTimeout(this.tap)
    this.tap = undefined
    const closeUp = closeUpScale(this.around.view(), this.fitted())
    this.place = this.place.scale > 1 ? wholePicture : this.settled(zoomAt(this.place, point, closeUp))
    this.draw(true)
  }

  private fitted(): Size {
    const view = this.around.view()
    return fitInto(view, this.around.picture() ?? view)
  }

  private settled(place: Place): Place {
    return settle(place, this.around.view(), this.fitted())
  }

  private grip(): { middle: Point; spread: number } {
    const [first = { x: 0, y: 0 }, second = first] = [...this.fingers.values()]
    return {
      middle: { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 },
      spread: Math.max(1, Math.hypot(first.x - second.x, first.y - second.y)),
    }
  }

  private draw(gliding: boolean): void {
    const { x, y } = this.way
    const resisting = this.around.hasNeighbour(x < 0 ? 1 : -1) ? 1 : 0.3
    this.around.draw({
      place: this.place,
      swipe: this.mode === 'swipe' ? x * resisting : 0,
      pull: this.mode === 'pull' ? { x, y: Math.max(0, y) } : { x: 0, y: 0 },
      gliding,
    })
  }
}
