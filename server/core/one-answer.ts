import { imLimits } from '#common/im/limits.ts'

/** The ids of as many as one answer takes, from the first on. */
export function idsForOneAnswer(found: readonly { id: number; bytes: number }[]): number[] {
  let room: number = imLimits.pageBytes
  return found.flatMap(({ id, bytes }) => {
    const fits = room > 0
    room -= bytes
    return fits ? [id] : []
  })
}
