import { randomInt } from 'node:crypto'
import type { SmsCodePurpose } from '#common/accounts.ts'
import { inLanguage, type Language, type Text } from '#common/text.ts'
import type { App } from '#server/core/app.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { findUserByPhone } from '#server/people/users.ts'
import { hashSecret, matchesSecret } from './secrets.ts'
import { sms } from './sms.ts'

interface SmsCodeRow {
  phone: string
  purpose: SmsCodePurpose
  codeHash: string
  tries: number
  sentAt: number
  expiresAt: number
}
declare module '#server/core/database.ts' {
  interface Tables {
    smsCodes: SmsCodeRow
  }
}

export const smsCodeTables: Migrations = {
  'sms codes': db =>
    createTable(
      db,
      'smsCodes',
      { phone: 'text', purpose: 'text', codeHash: 'text', tries: 'number', sentAt: 'number', expiresAt: 'number' },
      { key: ['phone', 'purpose'] },
    ),
}

export const isRegistered: Text = ['该手机号已注册，请直接登录', 'This number is registered already. Please sign in.']
export const notRegistered: Text = ['该手机号还没有注册', 'Nobody has registered with this number']
const noLongerValid: Text = ['验证码已失效，请重新获取', 'This code no longer works. Please ask for a new one.']
const tooManyCodes: Text = ['今天获取验证码的次数太多，请明天再试', 'Too many codes for one day. Please try again tomorrow.']

const minute = 60_000
const mostTries = 5
/** An appeal checks its code only after its other steps. */
const lifetime = (purpose: SmsCodePurpose) => (purpose === 'appeal' ? 30 : 5) * minute

const textOf = (code: string, minutes: number): Text => [
  `Tovrel验证码：${code}，${minutes}分钟内有效，请勿告诉他人。`,
  `${code} is your Tovrel code. It works for ${minutes} minutes. Tell it to nobody.`,
]

interface Asked {
  phone: string
  purpose: SmsCodePurpose
  address: string
  language: Language
}

export async function sendSmsCode(app: App, { phone, purpose, address, language }: Asked): Promise<void> {
  // Also for what is refused: it tells who is registered.
  app.limits.take(`sms from ${address}`, 100, 60 * minute)
  const known = await findUserByPhone(app.db.read, phone)
  if (purpose === 'register' && known) refuse(isRegistered)
  if (purpose !== 'register' && !known) refuse(notRegistered)
  const refuseHaste = async (db: Reader) => {
    const last = await findCode(db, phone, purpose)
    if (last && last.sentAt > app.db.now() - minute) refuse(['验证码已发送，请一分钟后再试', 'A code was sent just now. Please wait a minute.'])
  }
  await refuseHaste(app.db.read)
  // Each code can be guessed at a few times: without an end to the codes, one of them would be met some day.
  app.limits.take(`sms to ${phone}`, 20, 24 * 60 * minute, { refusal: tooManyCodes })
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const codeHash = await hashSecret(code, 1)
  await app.db.write(async tx => {
    await refuseHaste(tx)
    const row = { codeHash, tries: 0, sentAt: tx.now, expiresAt: tx.now + lifetime(purpose) }
    await tx
      .insertInto('smsCodes')
      .values({ phone, purpose, ...row })
      .onConflict(conflict => conflict.columns(['phone', 'purpose']).doUpdateSet(row))
      .execute()
  })
  try {
    await sms.send(app, phone, code, inLanguage(textOf(code, lifetime(purpose) / minute), language))
  } catch (error) {
    app.log.error({ err: error }, 'a code was not sent')
    // They need not wait for another try. The code stays good: it may have gone out all the same.
    await app.db.write(tx => tx.updateTable('smsCodes').set({ sentAt: 0 }).where('phone', '=', phone).where('purpose', '=', purpose).execute())
    refuse(['短信没有发出去，请重试', 'The text message could not be sent. Please try again.'])
  }
}

/** A good code, which works once: `useUp` belongs into the write that it was asked for. */
interface CheckedCode {
  useUp(tx: Tx): Promise<void>
  /** For a later step, which asks for it again: the right code was no guess, and takes no try away. */
  keep(tx: Tx): Promise<void>
}

export async function checkSmsCode(app: App, phone: string, purpose: SmsCodePurpose, code: string): Promise<CheckedCode> {
  // Counted before it is compared, so that many tries at once are no way around the limit.
  const codeHash = await app.db.write(async tx => {
    const row = await findCode(tx, phone, purpose)
    if (!row || row.expiresAt <= tx.now || row.tries >= mostTries) return refuse(noLongerValid)
    await tx
      .updateTable('smsCodes')
      .set({ tries: row.tries + 1 })
      .where('phone', '=', phone)
      .where('purpose', '=', purpose)
      .execute()
    return row.codeHash
  })
  if (!(await matchesSecret(code, codeHash))) refuse(['验证码不正确', 'Wrong code'])
  return {
    async useUp(tx) {
      const { numDeletedRows } = await tx
        .deleteFrom('smsCodes')
        .where('phone', '=', phone)
        .where('purpose', '=', purpose)
        .where('codeHash', '=', codeHash)
        .executeTakeFirstOrThrow()
      if (numDeletedRows === 0n) refuse(noLongerValid)
    },
    async keep(tx) {
      await tx
        .updateTable('smsCodes')
        .set(change => ({ tries: change('tries', '-', 1) }))
        .where('phone', '=', phone)
        .where('purpose', '=', purpose)
        .where('codeHash', '=', codeHash)
        .execute()
    },
  }
}

function findCode(db: Reader, phone: string, purpose: SmsCodePurpose): Promise<SmsCodeRow | undefined> {
  return db.selectFrom('smsCodes').selectAll().where('phone', '=', phone).where('purpose', '=', purpose).executeTakeFirst()
}
