import type { DndConfig } from './records.ts'

/** `time`: minutes since midnight, in the person's time zone. 0:00 to 23:59 is the whole day. A period may include midnight. */
export function isQuietTime({ dndOn, fromH, fromM, toH, toM }: DndConfig, time: number): boolean {
  if (!dndOn) return false
  const [from, to] = [fromH * 60 + fromM, toH * 60 + toM]
  return from <= to ? from <= time && time <= to : time >= from || time <= to
}
