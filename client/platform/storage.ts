/**
 * Small values that survive a restart. If the browser's storage is full or blocked, they are kept in memory until the app
 * closes.
 */
const memory = new Map<string, string>()

function read(key: string): string | undefined {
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
  setText: (key: string, value: string) => write(key, value),
  flag: (key: string): boolean => read(key) === 'true',
  setFlag: (key: string, value: boolean) => write(key, String(value)),
  /** Returns the parsed value without checking its type. */
  json(key: string): unknown {
    try {
      return JSON.parse(read(key) ?? 'null') ?? undefined
    } catch {
      return undefined
    }
  },
  setJson: (key: string, value: unknown) => write(key, JSON.stringify(value)),
  remove: (key: string) => write(key, undefined),
  /** Calls `tell` with the first capture group of the key when another tab changes a value whose key matches. */
  onChangedElsewhere(keys: RegExp, tell: (part: string) => void): void {
    globalThis.addEventListener?.('storage', ({ key }) => {
      const part = keys.exec(key ?? '')?.[1]
      if (part !== undefined) tell(part)
    })
  },
  /** Removes all values whose key matches. */
  clear(keys = /^/): void {
    for (const key of [...memory.keys(), ...storedKeys()]) if (keys.test(key)) write(key, undefined)
  },
}
