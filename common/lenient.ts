import { readFileAddress } from './files.ts'

/** Functions that read untrusted data. They convert values of another type if possible, or return a default. */

export type Fields = Record<string, unknown>

export function readRecord(value: unknown): Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {}
}

/** JSON nested deeper than this is ignored: recursive functions would overflow the stack. */
const mostLevels = 32

/** Scans the text without parsing it, because parsing deeply nested JSON takes too long. */
export function isNestedTooDeep(json: string): boolean {
  let levels = 0
  for (let at = 0; at < json.length; at++) {
    const sign = json[at]
    if (sign === '"') at = endOfString(json, at)
    else if (sign === '{' || sign === '[') levels++
    else if (sign === '}' || sign === ']') levels--
    if (levels > mostLevels) return true
  }
  return false
}

function endOfString(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end > 0; end = json.indexOf('"', end + 1)) {
    let before = end
    while (json[before - 1] === '\\') before--
    if ((end - before) % 2 === 0) return end
  }
  return json.length
}

/** Parses the JSON of an object, such as an extension. Returns an empty object for anything else. */
export function readJsonRecord(text: unknown): Fields {
  if (typeof text !== 'string' || !text || isNestedTooDeep(text)) return {}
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

/** True for true, 1, "true", "1" and "yes". */
export function parseLooseBool(value: unknown): boolean {
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return value === 1
  return typeof value === 'string' && ['true', '1', 'yes'].includes(value.trim().toLowerCase())
}

export function readList<Item>(value: unknown, readItem: (item: unknown) => Item): Item[] {
  return Array.isArray(value) ? value.map(readItem) : []
}

/** Accepts http and https addresses, and those of files on this server. Returns `undefined` for all others. */
export function readHttpUrl(text: unknown): string | undefined {
  if (typeof text !== 'string') return undefined
  if (readFileAddress(text)) return text
  try {
    const { protocol, host } = new URL(text)
    return (protocol === 'http:' || protocol === 'https:') && host ? text : undefined
  } catch {
    return undefined
  }
}
