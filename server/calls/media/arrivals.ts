import { ahead, arrivalReport } from './packets.ts'

/** Packets. After a longer gap, the next report starts behind the gap, because reports list every missing packet. */
const longestGap = 400

/** Records when the packets of a browser arrive. The browser numbers them across all tracks of its connection. */
export class Arrivals {
  /** Number of the first packet in the next report. */
  #first: number | undefined
  #times: (number | undefined)[] = []
  #reports = 0

  add(number: number, now: number): void {
    const index = ahead(number, this.#first ?? number)
    if (this.#first === undefined || Math.abs(index) >= longestGap) {
      // Starts a new report here: this is the first packet, or the connection was interrupted.
      this.#first = number
      this.#times = [now]
    } else if (index >= 0) this.#times[index] = now
  }

  /** Reports the packets since the previous report, including those that are missing. */
  report(stream: number): Buffer | undefined {
    if (this.#first === undefined || this.#times.length === 0) return undefined
    const report = arrivalReport(stream, this.#first, Array.from(this.#times), this.#reports++)
    this.#first = (this.#first + this.#times.length) & 0xffff
    this.#times = []
    return report
  }
}
