import { pbkdf2Async } from '@noble/hashes/pbkdf2.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { day, minute } from '#common/durations.ts'
import { readRecord } from '#common/lenient.ts'
import { randomHex } from '#common/random-hex.ts'
import { stored } from '#platform/storage.ts'

export const passwordLength = 6

const passwordKey = 'teen_mode_password'
const attemptsKey = 'teen_mode_tries'

/** After this many wrong attempts, the person has to wait for a minute. Each further wrong attempt doubles the time. */
const freeTries = 5
const longestWait = day

/** Rounds of the hash function: enough to slow down guessing, but not too slow on a cheap phone. */
const iterations = 50_000
const hash = async (password: string, salt: string) => bytesToHex(await pbkdf2Async(sha256, password, salt, { c: iterations, dkLen: 32 }))

export async function saveParentPassword(password: string): Promise<void> {
  const salt = randomHex(16)
  stored.setText(passwordKey, `${salt}:${await hash(password, salt)}`)
}

interface Tries {
  wrong: number
  /** No password is accepted before this time. */
  waitUntil: number
}

function readTries(): Tries {
  const { wrong, waitUntil } = readRecord(stored.json(attemptsKey))
  return { wrong: Number(wrong) || 0, waitUntil: Number(waitUntil) || 0 }
}

/** Milliseconds until the next attempt is accepted. */
export const remainingWait = (now = Date.now()): number => Math.min(Math.max(0, readTries().waitUntil - now), longestWait)

/** Checks the password, and limits wrong attempts. Their number is stored, so a reload or another tab does not reset it. */
export async function checkParentPassword(password: string): Promise<boolean> {
  if (remainingWait() > 0) return false
  const wrong = readTries().wrong + 1
  const wait = wrong < freeTries ? 0 : Math.min(minute * 2 ** (wrong - freeTries), longestWait)
  // Counts the attempt before checking the password, so that parallel attempts cannot bypass the limit.
  stored.setJson(attemptsKey, { wrong, waitUntil: Date.now() + wait })
  if (!(await matches(password))) return false
  stored.remove(attemptsKey)
  return true
}

async function matches(password: string): Promise<boolean> {
  const known = stored.text(passwordKey)
  // No password was ever set, so any is accepted.
  if (!known) return true
  const [salt = '', hashed] = known.split(':')
  if (hashed !== undefined) return hashed === (await hash(password, salt))
  // Compares plain text, because an earlier version has stored the password without a hash.
  if (known !== password) return false
  await saveParentPassword(password)
  return true
}
