import { ahead, arrivalReport } from './packets.ts'

/** A report names every packet that is missing. */
const mostMissing = 400

/** When packets came, by the number that the browser gave them for the whole connection. */
export class Arrivals {
  /** The one after the last that was reported. */
  #first: number | undefined
  #times: (number | undefined)[] = []
  #reports = 0

  add(number: number, now: number): void {
    const index = ahead(number, this.#first ?? number)
    if (this.#first === undefined || Math.abs(index) >= mostMissing) {
      // The line was dead for a while: what it takes now is found out from here on.
      this.#first = number
      this.#times = [now]
    } else if (index >= 0) this.#times[index] = now
  }

  /** What came since the last one, and what is missing among it. */
  report(stream: number): Buffer | undefined {
    if (this.#first === undefined || this.#times.length === 0) return undefined
    const report = arrivalReport(stream, this.#first, Array.from(this.#times), this.#reports++)
    this.#first = (this.#first + this.#times.length) & 0xffff
    this.#times = []
    return report
  }
}
