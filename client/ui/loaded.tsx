import { makeAutoObservable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { logError } from '#platform/log.ts'
import { usePageModel } from './navigation.tsx'
import { Empty, Failed, PageLoading } from './page-states.tsx'
import { showAppToast } from './toast.tsx'
import { UnavailableError } from './unavailable-error.ts'

/**
 * Returns the message to display. Requests throw a plain `Error` with such a message. All other errors are bugs: they are
 * logged, and return "".
 */
export function readableMessage(error: unknown): string {
  if (error instanceof Error && error.name === 'Error') return error.message
  logError('[Load] ', error)
  return ''
}

/** A single value, because separate flags could contradict each other. */
type State<Value> = { at: 'loading' } | { at: 'ready'; value: Value } | { at: 'failed' | 'gone'; message: string }

/** A value that is loaded when the object is created. It stays available while `refresh` runs, and if that fails. */
export class Loaded<Value> {
  state: State<Value> = { at: 'loading' }
  readonly #load: (signal: AbortSignal) => Promise<Value>
  #running = new AbortController()

  constructor(load: (signal: AbortSignal) => Promise<Value>, cachedValue?: Value) {
    this.#load = load
    if (cachedValue !== undefined) this.state = { at: 'ready', value: cachedValue }
    makeAutoObservable(this, { state: observableRef })
    void this.refresh()
  }

  get value(): Value | undefined {
    return this.state.at === 'ready' ? this.state.value : undefined
  }

  async refresh(): Promise<void> {
    this.dispose()
    this.#running = new AbortController()
    const { signal } = this.#running
    if (this.state.at === 'failed') this.show({ at: 'loading' })
    try {
      const value = await this.#load(signal)
      if (!signal.aborted) this.show({ at: 'ready', value })
    } catch (error) {
      if (signal.aborted) return
      const message = readableMessage(error)
      if (this.state.at === 'ready') showAppToast(message)
      else this.show({ at: error instanceof UnavailableError ? 'gone' : 'failed', message })
    }
  }

  dispose(): void {
    this.#running.abort()
  }

  private show(state: State<Value>): void {
    this.state = state
  }
}

/**
 * Loads the value that a page displays, and cancels the request when the page closes. `cachedValue`: a stored value from an
 * earlier start, shown until the new one arrives.
 */
export function useLoaded<Value>(load: (signal: AbortSignal) => Promise<Value>, cachedValue?: Value): Loaded<Value> {
  return usePageModel(() => new Loaded(load, cachedValue))
}

/** Shows the loaded value, a spinner, or an error message. If retrying can help, there is a button for it. */
export const LoadedView = observer(function LoadedView<Value>({ of, children }: { of: Loaded<Value>; children: (value: Value) => ReactNode }) {
  const { state } = of
  if (state.at === 'loading') return <PageLoading />
  if (state.at === 'ready') return children(state.value)
  return state.at === 'gone' ? <Empty text={state.message} /> : <Failed message={state.message} onRetry={() => void of.refresh()} />
})
