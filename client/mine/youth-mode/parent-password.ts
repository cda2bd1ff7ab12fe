import { pbkdf2Async } from '@noble/hashes/pbkdf2.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { day, minute } from '#common/durations.ts'
import { readRecord } from '#common/lenient.ts'
import { randomHex } from '#common/random-hex.ts'
import { stored } from '#platform/storage.ts'

export const passwordLength = 6

const place = 'teen_mode_password'
const triesPlace = 'teen_mode_tries'

/** So many wrong ones cost nothing; after that, each takes a longer wait. */
const freeTries = 5
const longestWait = day

/** Slow enough for who guesses, quick enough for a cheap phone. */
const rounds = 50_000
const hash = async (password: string, salt: string) => bytesToHex(await pbkdf2Async(sha256, password, salt, { c: rounds, dkLen: 32 }))

export async function saveParentPassword(password: string): Promise<void> {
  const salt = randomHex(16)
  stored.setText(place, `${salt}:${await hash(password, salt)}`)
}

interface Tries {
  wrong: number
  /** Until then, none is taken. */
  waitUntil: number
}

function readTries(): Tries {
  const { wrong, waitUntil } = readRecord(stored.json(triesPlace))
  return { wrong: Number(wrong) || 0, waitUntil: Number(waitUntil) || 0 }
}

/** Milliseconds until the next one is taken. */
export const waitsFor = (now = Date.now()): number => Math.min(Math.max(0, readTries().waitUntil - now), longestWait)

/** Nobody finds it by trying: wrong ones are remembered, also in other tabs and after a reload. */
export async function isParentPassword(password: string): Promise<boolean> {
  if (waitsFor() > 0) return false
  const wrong = readTries().wrong + 1
  const wait = wrong < freeTries ? 0 : Math.min(minute * 2 ** (wrong - freeTries), longestWait)
  // Counted before it is compared, so that many at once are no way around it.
  stored.setJson(triesPlace, { wrong, waitUntil: Date.now() + wait })
  if (!(await matches(password))) return false
  stored.remove(triesPlace)
  return true
}

async function matches(password: string): Promise<boolean> {
  const known = stored.text(place)
  // It was never set.
  if (!known) return true
  const [salt = '', hashed] = known.split(':')
  if (hashed !== undefined) return hashed === (await hash(password, salt))
  // An earlier version wrote it down as it is.
  if (known !== password) return false
  await saveParentPassword(password)
  return true
}
