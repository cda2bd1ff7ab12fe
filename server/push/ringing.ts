import { CallType, callLimits } from '#common/calls.ts'
import { inLanguage, type Text } from '#common/text.ts'
import type { StoredCall } from '#server/calls/tables.ts'
import type { App } from '#server/core/app.ts'
import { countUnread } from '#server/im/conversations.ts'
import { dndConfigOf } from '#server/im/do-not-disturb.ts'
import { nameFor } from '#server/people/friendships.ts'
import { isAppVisible, isQuietAt, type Notice, pushTo } from './devices.ts'

const t = {
  audio: ['邀请你语音通话', 'Incoming audio call'],
  video: ['邀请你视频通话', 'Incoming video call'],
  team: ['邀请你加入群呼', 'invites you to join group call'],
  somebody: ['有人呼叫你', 'Somebody is calling you'],
  over: ['通话已结束', 'The call has ended'],
} as const satisfies Record<string, Text>

/** Lets devices ring on which the app is closed or hidden, until the call is answered, declined or over. */
export function ringByPush(app: App): void {
  app.events.on('callChanged', async (tx, { call, before }) => {
    const isNew = call.version === 1
    const called = call.members.filter(({ accountId, state }) => before.get(accountId) === 'invited' && (isNew || state !== 'invited'))
    tx.afterCommit(() => {
      for (const { accountId } of called)
        pushCall(app, accountId, call, isNew ? 'rings' : 'over').catch(error => app.log.warn({ err: error }, 'push failed'))
    })
  })
}

async function pushCall(app: App, accountId: string, call: StoredCall, what: 'rings' | 'over'): Promise<void> {
  const { read } = app.db
  const devices = await read
    .selectFrom('pushSubscriptions')
    .innerJoin('sessions', 'sessions.id', 'pushSubscriptions.sessionId')
    .selectAll('pushSubscriptions')
    .where('sessions.accountId', '=', accountId)
    .where('rings', '=', 1)
    .execute()
  if (devices.length === 0) return
  const { id, callType, callerId, teamId, teamName } = call
  const [caller, dnd, unread] = await Promise.all([nameFor(read, accountId, callerId), dndConfigOf(read, accountId), countUnread(read, accountId)])
  const tag = `call ${id}`
  const says = teamId ? t.team : callType === CallType.video ? t.video : t.audio
  for (const device of devices) {
    if (isAppVisible(app, { accountId, sessionId: device.sessionId }) || isQuietAt(dnd, app, device)) continue
    const { language } = device
    const notice: Notice = {
      title: dnd.showDetail ? caller : inLanguage(t.somebody, language),
      body: what === 'over' ? inLanguage(t.over, language) : dnd.showDetail ? [inLanguage(says, language), teamName].filter(Boolean).join('\n') : '',
      tag,
      target: teamId ? { sessionType: 'team', sessionId: teamId } : { sessionType: 'p2p', sessionId: callerId },
      unread,
      call: what,
    }
    pushTo(app, device, notice, tag, callLimits.ringsFor / 1000)
  }
}
