import { ImCode } from '#common/im/codes.ts'
import { imLimits } from '#common/im/limits.ts'
import type { OperationCall } from '#server/core/operations.ts'
import { refuse } from '#server/core/refusal.ts'
import { chatOfMessage } from './chats.ts'
import { tellConversation, tellConversations } from './conversations.ts'
import { findSeenRows, requireSeenRow } from './history.ts'
import { refOf, showMessage } from './message-rows.ts'
import { countsAsUnread, readersOf } from './messages.ts'
import { removePin } from './pins.ts'

/** What is left is a stone with sender and time, so that every device can say that something was revoked here. */
export async function revokeMessage({ app, db, account, args }: OperationCall<'revokeMessage'>): Promise<void> {
  app.limits.takeChange(account)
  return db.write(async tx => {
    const row = await requireSeenRow(tx, account, args.message)
    if (row.senderId !== account) refuse(['只能撤回自己的消息', 'You can only take back your own messages'], ImCode.forbidden)
    if (row.createTime < tx.now - imLimits.revokeWithin) refuse(['已超过时间无法撤回', 'Over Time,Revoke failed'], ImCode.revokeTooLate)
    await tx.takeTurn(row.chat)
    await removePin(tx, row, account)
    await tx.updateTable('messages').set({ revokedBy: account, text: '', rest: '{}' }).where('id', '=', row.id).execute()
    if (row.errorCode === null && countsAsUnread(showMessage(row))) {
      await tx
        .updateTable('conversations')
        .set(({ eb }) => ({ unread: eb('unread', '-', 1) }))
        .where('chat', '=', row.chat)
        .where('accountId', '!=', account)
        .where('readTime', '<', row.createTime)
        .where('unread', '>', 0)
        .execute()
    }
    await tx.deliver(await readersOf(tx, row), 'onMessageRevoked', { ref: refOf(row), revokeAccountId: account })
    await tellConversations(tx, row.chat)
  })
}

/** Messages that only this device knows are passed over. */
export function deleteMessages({ db, account, args }: OperationCall<'deleteMessages'>): Promise<void> {
  return db.write(async tx => {
    const rows = await findSeenRows(tx, account, args.messages)
    if (rows.length === 0) return
    await tx
      .insertInto('hiddenMessages')
      .values(rows.map(({ id }) => ({ accountId: account, messageId: id })))
      .execute()
    await tx.deliver(account, 'onMessagesDeleted', { refs: rows.map(refOf) })
    const chats = new Map(rows.map(row => [row.chat, chatOfMessage(account, refOf(row))]))
    for (const chat of chats.values()) await tellConversation(tx, account, chat)
  })
}
