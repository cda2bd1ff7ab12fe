/**
 * Small values that outlive a restart. A full or blocked store costs only that:
 * the value then lasts as long as the app runs.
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

/** What a tab keeps while it is open, also when it is loaded anew: made the first time. */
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
  /** Whatever was stored: the reader checks it. */
  json(key: string): unknown {
    try {
      return JSON.parse(read(key) ?? 'null') ?? undefined
    } catch {
      return undefined
    }
  },
  setJson: (key: string, value: unknown) => write(key, JSON.stringify(value)),
  remove: (key: string) => write(key, undefined),
  /** Another tab has written or removed a value with such a key; tells the part in brackets. */
  onChangedElsewhere(keys: RegExp, tell: (part: string) => void): void {
    globalThis.addEventListener?.('storage', ({ key }) => {
      const part = keys.exec(key ?? '')?.[1]
      if (part !== undefined) tell(part)
    })
  },
  /** Removes every value with such a key, or all. */
  clear(keys = /^/): void {
    for (const key of [...memory.keys(), ...storedKeys()]) if (keys.test(key)) write(key, undefined)
  },
}
