import type { StorageKey } from './storage-keys.ts'

/**
 * Small values that survive a restart. If the browser's storage is full or blocked, they are kept in memory until the app
 * closes.
 */
const memory = new Map<string, string>()

function read(key: StorageKey): string | undefined {
  if (memory.has(key)) return memory.get(key)
  try {
    return localStorage.getItem(key) ?? undefined
  } catch {
    return undefined
  }
}

function write(key: string, value: string | undefined): void {
  try {
    if (value === undefined) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
    memory.delete(key)
  } catch {
    if (value === undefined) memory.delete(key)
    else memory.set(key, value)
  }
}

function storedKeys(): string[] {
  try {
    return Object.keys(localStorage)
  } catch {
    return []
  }
}

/** Returns a value that is stored for one tab, and survives reloads. Creates it at the first call. */
export function keptInTab(key: string, make: () => string): string {
  try {
    const value = sessionStorage.getItem(key) ?? make()
    sessionStorage.setItem(key, value)
    return value
  } catch {
    return make()
  }
}

export const stored = {
  text: read,
  setText: (key: StorageKey, value: string) => write(key, value),
  flag: (key: StorageKey): boolean => read(key) === 'true',
  setFlag: (key: StorageKey, value: boolean) => write(key, String(value)),
  /** Returns the parsed value without checking its type. */
  json(key: StorageKey): unknown {
    try {
      return JSON.parse(read(key) ?? 'null') ?? undefined
    } catch {
      return undefined
    }
  },
  setJson: (key: StorageKey, value: unknown) => write(key, JSON.stringify(value)),
  remove: (key: StorageKey) => write(key, undefined),
  /** Calls `tell` with the first capture group of the key when another tab changes a value whose key matches. */
  onChangedElsewhere(keys: RegExp, tell: (part: string) => void): void {
    globalThis.addEventListener?.('storage', ({ key }) => {
      const part = keys.exec(key ?? '')?.[1]
      if (part !== undefined) tell(part)
    })
  },
  /** Removes the values of these keys. Default: all values. */
  clear(keys: readonly string[] = [...memory.keys(), ...storedKeys()]): void {
    for (const key of keys) write(key, undefined)
  },
}
