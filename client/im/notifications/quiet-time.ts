import type { DndConfig } from '#common/im/records.ts'

/** 0:00 to 23:59 is the whole day; a period may pass midnight. */
export function isQuietTime({ dndOn, fromH, fromM, toH, toM }: DndConfig, now = new Date()): boolean {
  if (!dndOn) return false
  const [from, to, time] = [fromH * 60 + fromM, toH * 60 + toM, now.getHours() * 60 + now.getMinutes()]
  return from <= to ? from <= time && time <= to : time >= from || time <= to
}
