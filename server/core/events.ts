import type { Tx } from './database.ts'

/**
 * What modules tell each other. Each module adds its own:
 * `declare module '#server/core/events.ts' { interface DomainEvents { postCreated: { … } } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: modules add their events to it
export interface DomainEvents {}

type Listener<Name extends keyof DomainEvents> = (tx: Tx, data: DomainEvents[Name]) => Promise<void>

export class EventBus {
  private readonly listeners = new Map<keyof DomainEvents, Listener<never>[]>()

  on<Name extends keyof DomainEvents>(name: Name, listener: Listener<Name>): void {
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener as unknown as Listener<never>])
  }

  async emit(tx: Tx, name: keyof DomainEvents, data: never): Promise<void> {
    for (const listener of this.listeners.get(name) ?? []) await listener(tx, data)
  }
}
