import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes } from 'node:crypto'
import { idCardForm } from '#common/real-name.ts'

const weights = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2]
const checkDigits = '10X98765432'

/** Checks the birthday and the check digit. This does not prove that the card exists. */
export function isIdCardNumber(number: string, now: number): boolean {
  if (!idCardForm.test(number)) return false
  const sum = weights.reduce((total, weight, place) => total + weight * Number(number[place]), 0)
  const [, year, month, day] = /^.{6}(\d{4})(\d\d)(\d\d)/.exec(number) ?? []
  const birthday = Date.parse(`${year}-${month}-${day}`)
  // `Date.parse` turns 30 February into a day in March.
  const isDay = !Number.isNaN(birthday) && new Date(birthday).getUTCDate() === Number(day)
  return number.at(-1)?.toUpperCase() === checkDigits[sum % 11] && isDay && Number(year) >= 1900 && birthday < now
}

/** Encrypts ID numbers, so that a stolen database does not reveal them. */
export class IdNumberCipher {
  readonly #key: Buffer
  readonly #nameKey: Buffer

  constructor(secret: Buffer) {
    const keyFor = (use: string) => Buffer.from(hkdfSync('sha256', secret, '', use, 32))
    this.#key = keyFor('identity cards')
    this.#nameKey = keyFor('whose identity card')
  }

  encrypt(number: string): string {
    const start = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', this.#key, start)
    const locked = Buffer.concat([cipher.update(number, 'utf8'), cipher.final()])
    return Buffer.concat([start, cipher.getAuthTag(), locked]).toString('base64url')
  }

  decrypt(locked: string): string {
    const bytes = Buffer.from(locked, 'base64url')
    const decipher = createDecipheriv('aes-256-gcm', this.#key, bytes.subarray(0, 12))
    decipher.setAuthTag(bytes.subarray(12, 28))
    return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8')
  }

  /** A keyed hash, which shows whether two accounts have used the same number. */
  fingerprint(number: string): string {
    return createHmac('sha256', this.#nameKey).update(number).digest('base64url')
  }
}
