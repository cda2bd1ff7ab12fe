import type { CSSProperties } from 'react'
import { type Fields, readText } from '#common/lenient.ts'

/**
 * These functions read the values in a card. They return `undefined` for a missing value, and throw for one of the wrong type.
 * Then only this part of the card shows an error.
 */

function throwTypeError(name: string, wanted: string): never {
  throw new TypeError(`${name} is not ${wanted}`)
}

export function objectOf(value: unknown, name: string): Fields | undefined {
  if (value === undefined || value === null) return undefined
  return typeof value === 'object' && !Array.isArray(value) ? (value as Fields) : throwTypeError(name, 'an object')
}

export function listOf(value: unknown, name: string): unknown[] {
  if (value === undefined || value === null) return []
  return Array.isArray(value) ? value : throwTypeError(name, 'a list')
}

export function numberOf(value: unknown, name: string): number | undefined {
  if (value === undefined || value === null) return undefined
  return typeof value === 'number' ? value : throwTypeError(name, 'a number')
}

export const fillTemplate = (text: string, data: Fields): string => text.replace(/\{\{(\w+)\}\}/g, (_, name: string) => readText(data[name]))

/** Fills the templates in all texts of a value, however deeply they are nested. */
export function resolveTemplates(value: unknown, data: Fields): unknown {
  if (typeof value === 'string') return fillTemplate(value, data)
  if (Array.isArray(value)) return value.map(item => resolveTemplates(item, data))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, resolveTemplates(item, data)]))
}

/** Reads "#RRGGBB" or "#AARRGGBB". Texts of another length are ignored. */
export function parseColor(value: unknown): string | undefined {
  if (typeof value !== 'string' || !value.startsWith('#')) return undefined
  const digits = value.length === 7 ? `FF${value.slice(1)}` : value.slice(1)
  if (digits.length !== 8) return undefined
  if (!/^[\da-f]+$/i.test(digits)) throwTypeError(value, 'a colour')
  return `#${digits.slice(2)}${digits.slice(0, 2)}`
}

/** Reads one number for all sides, or four: top, left, bottom, right. */
export function parseInsets(value: unknown): string | undefined {
  if (typeof value === 'number') return `${value}px`
  if (!Array.isArray(value) || value.length !== 4) return undefined
  const [top, left, bottom, right] = value.map(side => numberOf(side, 'side') ?? throwTypeError('side', 'a number'))
  return `${top}px ${right}px ${bottom}px ${left}px`
}

export function parseFontWeight(value: unknown): number | undefined {
  if (value === 'bold') return 700
  return typeof value === 'number' ? Math.trunc(Math.min(9, Math.max(1, value))) * 100 : undefined
}

export function parseTextAlign(value: unknown): CSSProperties['textAlign'] {
  return value === 'center' || value === 'end' || value === 'right' || value === 'justify' ? value : 'start'
}

export const parseMainAxis = (value: unknown): string =>
  value === 'between' ? 'space-between' : value === 'center' ? 'center' : value === 'end' ? 'flex-end' : 'flex-start'

export const parseCrossAxis = (value: unknown): string =>
  value === 'stretch' || value === 'center' ? value : value === 'end' ? 'flex-end' : 'flex-start'
