import { MessageType, TEAM } from '#common/im/records.ts'
import { type Fields, readJsonRecord } from '#common/lenient.ts'
import type { App } from '#server/core/app.ts'
import type { Reader, Tx } from '#server/core/database.ts'
import { createTable, type Migrations } from '#server/core/tables.ts'
import { changeMessage } from './changes.ts'
import { storeMessage } from './messages.ts'
import { extensionOfSender } from './sender-badges.ts'

/** A message text, and fields for the message's extension that only the service may write, such as the state of a vote. */
interface OfficialText {
  text: string
  marks: Fields
}
/** A change of the message. Without `text`, the text stays the same. */
type TextChange = Pick<OfficialText, 'marks'> & Partial<OfficialText>

/** Milliseconds between two changes of a message. Changes in between are merged, since each one notifies the whole team. */
const changeInterval = 1000

/** A message that has changed within the last second. */
interface ChangedTextRow {
  messageId: string
  changedAt: number
  /** JSON of the next change. Null if none is waiting. */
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

/** Writes a message to a team in a member's name, and returns its id. The caller checks whether the member may write there. */
export async function writeOfficialText(tx: Tx, senderId: string, teamId: string, { text, marks }: OfficialText): Promise<string> {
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

/** Changes a message of `writeOfficialText`. If it has just changed, the new change follows within a second or two. */
export async function changeOfficialText(tx: Tx, messageId: string, change: TextChange): Promise<void> {
  const [justChanged] = await tx
    .updateTable('changedTexts')
    .set({ next: JSON.stringify(change) })
    .where('messageId', '=', messageId)
    .returning('messageId')
    .execute()
  if (justChanged) return
  await tx.insertInto('changedTexts').values({ messageId, changedAt: tx.now, next: null }).execute()
  await applyChange(tx, messageId, change)
}

export async function changeWaitingTexts({ db, clock }: Pick<App, 'db' | 'clock'>): Promise<void> {
  const due = (reader: Reader) => reader.selectFrom('changedTexts').where('changedAt', '<=', clock.now() - changeInterval)
  for (const { messageId } of await due(db.read).select('messageId').execute()) {
    await db.write(async tx => {
      const row = await due(tx).selectAll().where('messageId', '=', messageId).executeTakeFirst()
      if (!row) return
      await tx.deleteFrom('changedTexts').where('messageId', '=', messageId).execute()
      if (row.next) await changeOfficialText(tx, messageId, JSON.parse(row.next))
    })
  }
}

async function applyChange(tx: Tx, messageId: string, { text, marks }: TextChange): Promise<void> {
  await changeMessage(tx, messageId, ({ serverExtension }) => ({ text, serverExtension: withMarks(serverExtension, marks) }))
}

const withMarks = (extension: string | undefined, marks: Fields) => JSON.stringify({ ...readJsonRecord(extension), ...marks })
