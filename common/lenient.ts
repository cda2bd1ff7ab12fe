import { readOwnFile } from './files.ts'

/** Readers for what arrives from outside: a value of another kind is brought into form, or the default stands. */

export type Fields = Record<string, unknown>

export function readRecord(value: unknown): Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {}
}

/** JSON text of an object, such as an extension; anything else gives an empty record. */
export function readJsonRecord(text: unknown): Fields {
  if (typeof text !== 'string' || !text) return {}
  try {
    return readRecord(JSON.parse(text))
  } catch {
    return {}
  }
}

export function readText(value: unknown, otherwise = ''): string {
  if (typeof value === 'string') return value
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : otherwise
}

export function readInt(value: unknown, otherwise = 0): number {
  if (typeof value === 'number') return Number.isFinite(value) ? Math.trunc(value) : otherwise
  return typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : otherwise
}

/** true, 1, "true", "1" and "yes"; everything else is no. */
export function parseLooseBool(value: unknown): boolean {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value === 1
  return typeof value === 'string' && ['true', '1', 'yes'].includes(value.trim().toLowerCase())
}

export function readList<Item>(value: unknown, readItem: (item: unknown) => Item): Item[] {
  return Array.isArray(value) ? value.map(readItem) : []
}

/** Only an http or https address with a host, or that of a file of our own, which has none. */
export function readHttpUrl(text: unknown): string | undefined {
  if (typeof text !== 'string') return undefined
  if (readOwnFile(text)) return text
  if (!URL.canParse(text)) return undefined
  const { protocol, host } = new URL(text)
  return (protocol === 'http:' || protocol === 'https:') && host ? text : undefined
}
