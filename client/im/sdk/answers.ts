import { ImCode, succeeded } from '#common/im/codes.ts'
import type { ImArgs, ImData, ImOperation } from '#common/im/operations.ts'
import type { User } from '#common/im/records.ts'
import type { AccountLink } from './account-link.ts'
import { clearMessages, keepConversation } from './incoming.ts'
import type { Reading, Writing } from './store/database.ts'
import type { ImResult } from './types.ts'

/**
 * Without a connection these are answered with what the service said last. Lists that everybody sees at
 * once do not even wait: they are asked for again after `onDataSync`.
 */
const remembered: { [Op in ImOperation]?: { waits: number } } = {
  getFriendList: { waits: 0 },
  getBlockList: { waits: 0 },
  getAddApplicationList: { waits: 1000 },
  getTeamJoinActionInfoList: { waits: 1000 },
  getConversation: { waits: 1000 },
  getJoinedTeamList: { waits: 1000 },
  getTeamInfo: { waits: 1000 },
  getTeamInfoByIds: { waits: 1000 },
  getTeamMemberList: { waits: 1000 },
  getTeamMemberListByIds: { waits: 1000 },
  getTeamMessageMuteMode: { waits: 1000 },
  getPinnedMessageList: { waits: 1000 },
  getP2PMessageReceipt: { waits: 1000 },
  getDndConfig: { waits: 1000 },
}

/** What an answer changes on the device. */
const effects: { [Op in ImOperation]?: (tx: Writing, data: ImData<Op>, args: ImArgs<Op>, askedAt: number) => Promise<void> } = {
  async getConversationList(tx, { conversations }) {
    for (const [index, conversation] of conversations.entries()) conversations[index] = await keepConversation(tx, conversation)
  },
  async deleteConversation(tx, _, { conversationId, clearMessage }, askedAt) {
    if (clearMessage) await clearMessages(tx, conversationId, askedAt)
  },
}

export async function ask<Op extends ImOperation>(link: AccountLink, op: Op, args: ImArgs<Op>): Promise<ImResult<ImData<Op>>> {
  if (op === 'getUserList') return (await askForUsers(link, args as ImArgs<'getUserList'>)) as ImResult<ImData<Op>>
  const asked = askService(link, op, args)
  const memory = remembered[op]
  if (!memory) return asked
  const isConnected = link.connection.readySince !== undefined
  const first = await (isConnected ? asked : Promise.race([asked, new Promise<undefined>(resolve => setTimeout(resolve, memory.waits))]))
  if (first && first.code !== ImCode.localFailure) return first
  const known = await link.database.read(tx => lastAnswer(tx, op, args))
  return known === undefined ? asked : { code: ImCode.ok, data: known }
}

async function askService<Op extends ImOperation>(link: AccountLink, op: Op, args: ImArgs<Op>): Promise<ImResult<ImData<Op>>> {
  const askedAt = link.now()
  const reply = await link.connection.request(op, args)
  const { code, errorDetails } = reply
  const data = reply.data as ImData<Op>
  const effect = effects[op]
  if (succeeded(code) && (effect || remembered[op])) {
    await link.database.write(async tx => {
      await effect?.(tx, data, args, askedAt)
      if (remembered[op]) tx.put('answers', { key: keyOf(op, args), value: data })
    })
  }
  return { code, data, errorDetails }
}

const keyOf = (op: ImOperation, args: unknown) => (args === undefined ? op : `${op} ${JSON.stringify(args)}`)

/** What the service said when it was asked for the same the last time. */
export async function lastAnswer<Op extends ImOperation>(tx: Reading, op: Op, args: ImArgs<Op>): Promise<ImData<Op> | undefined> {
  return (await tx.get('answers', keyOf(op, args)))?.value as ImData<Op> | undefined
}

/** People who are known are there at once; what has changed about them follows as an event. */
async function askForUsers(link: AccountLink, args: ImArgs<'getUserList'>): Promise<ImResult<User[]>> {
  const stored = await link.database.read(tx => Promise.all(args.accountIds.map(id => tx.get('users', id))))
  const known = new Map(stored.flatMap(user => (user ? [[user.accountId, user]] : [])))
  const asked = askService(link, 'getUserList', args).then(async (answer): Promise<ImResult<User[]>> => {
    const changed = (answer.data ?? []).filter(user => JSON.stringify(known.get(user.accountId)) !== JSON.stringify(user))
    await link.database.write(async tx => {
      for (const user of changed) tx.put('users', user)
    })
    const renewed = changed.filter(user => known.has(user.accountId))
    if (renewed.length > 0) link.tell([{ event: 'onUserProfileChanged', data: { users: renewed } }])
    return answer
  })
  if (known.size === args.accountIds.length) return { code: ImCode.ok, data: [...known.values()] }
  if (known.size > 0) link.tell([{ event: 'onUserProfileChanged', data: { users: [...known.values()] } }])
  return asked
}
