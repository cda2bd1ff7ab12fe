import { MessageType, TEAM } from '#common/im/records.ts'
import { type Fields, readJsonRecord } from '#common/lenient.ts'
import type { App } from '#server/core/app.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { changeMessage } from './changes.ts'
import { storeMessage } from './messages.ts'
import { extensionOfSender } from './sender-badges.ts'

/** A text with marks in its extension that only the service writes. */
interface MarkedText {
  text: string
  marks: Fields
}
/** Its words may stay. */
type Becomes = Pick<MarkedText, 'marks'> & Partial<MarkedText>

/** A change is told to everybody in the team. While a crowd makes many, they share one so often. */
const shareWithin = 1000

/** Texts that have changed within this time. */
interface ChangedTextRow {
  messageId: string
  changedAt: number
  /** JSON: what the text becomes next. */
  next: string | null
}

declare module '#server/core/database.ts' {
  interface Tables {
    changedTexts: ChangedTextRow
  }
}

export const changedTextTables: Migrations = {
  'changed texts': db => createTable(db, 'changedTexts', { messageId: 'text', changedAt: 'number', next: 'text?' }, { key: ['messageId'] }),
}

/** In somebody's name, into a team; whether they may write there is the caller's matter. Answers the message's id. */
export async function writeMarkedText(tx: Tx, senderId: string, teamId: string, { text, marks }: MarkedText): Promise<string> {
  const sender = await tx.selectFrom('users').selectAll().where('id', '=', senderId).executeTakeFirstOrThrow()
  const { messageServerId } = await storeMessage(tx, {
    conversationType: TEAM,
    senderId,
    receiverId: teamId,
    messageType: MessageType.text,
    text,
    serverExtension: withMarks(extensionOfSender(sender, tx.now), marks),
  })
  return messageServerId
}

/** Everybody sees at once what it says now, or a moment later when it has just changed. */
export async function changeMarkedText(tx: Tx, messageId: string, becomes: Becomes): Promise<void> {
  const [justChanged] = await tx
    .updateTable('changedTexts')
    .set({ next: JSON.stringify(becomes) })
    .where('messageId', '=', messageId)
    .returning('messageId')
    .execute()
  if (justChanged) return
  await tx.insertInto('changedTexts').values({ messageId, changedAt: tx.now, next: null }).execute()
  await change(tx, messageId, becomes)
}

export async function changeWaitingTexts({ db, clock }: Pick<App, 'db' | 'clock'>): Promise<void> {
  const due = (reader: Reader) => reader.selectFrom('changedTexts').where('changedAt', '<=', clock.now() - shareWithin)
  for (const { messageId } of await due(db.read).select('messageId').execute()) {
    await db.write(async tx => {
      const row = await due(tx).selectAll().where('messageId', '=', messageId).executeTakeFirst()
      if (!row) return
      await tx.deleteFrom('changedTexts').where('messageId', '=', messageId).execute()
      if (row.next) await changeMarkedText(tx, messageId, JSON.parse(row.next))
    })
  }
}

async function change(tx: Tx, messageId: string, { text, marks }: Becomes): Promise<void> {
  await changeMessage(tx, messageId, ({ serverExtension }) => ({ text, serverExtension: withMarks(serverExtension, marks) }))
}

const withMarks = (extension: string | undefined, marks: Fields) => JSON.stringify({ ...readJsonRecord(extension), ...marks })
