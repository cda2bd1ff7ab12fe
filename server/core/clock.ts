export interface Clock {
  now(): number
}

export const systemClock: Clock = { now: Date.now }

/** For tests: stands still until it is turned. */
export class TestClock implements Clock {
  constructor(private time = Date.UTC(2026, 2, 7, 4)) {}
  now(): number {
    return this.time
  }
  advance(ms: number): void {
    this.time += ms
  }
}
