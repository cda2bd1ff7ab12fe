import { logError } from '#platform/log.ts'
import type { ClientEvents, Im } from './types.ts'

/** Event listeners. If one throws, the others are still called. */
export class Listeners {
  readonly #all = new Map<string, Set<(data: never) => void>>()

  readonly on: Im['on'] = (event, listener) => {
    const listeners = this.#all.get(event) ?? new Set()
    this.#all.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  readonly follow: Im['follow'] = listeners => {
    const ends = Object.entries(listeners).map(([event, listener]) => this.on(event as keyof ClientEvents, listener as () => void))
    return () => {
      for (const end of ends) end()
    }
  }

  notify<Event extends keyof ClientEvents>(event: Event, data: ClientEvents[Event]): void {
    for (const listener of [...(this.#all.get(event) ?? [])]) {
      try {
        listener(data as never)
      } catch (error) {
        logError(`[IM] a listener of ${event} failed`, error)
      }
    }
  }
}
