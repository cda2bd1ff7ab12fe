import { createHmac } from 'node:crypto'
import { z } from 'zod'
import type { IceServer } from '#common/calls.ts'
import { ImCode } from '#common/im/codes.ts'
import type { App } from '#server/core/app.ts'
import type { OperationCall } from '#server/core/operations.ts'
import { refuse } from '#server/core/refusal.ts'
import { findCall } from './tables.ts'

export const Signal = z.union([
  z.object({ attempt: z.int(), description: z.object({ type: z.enum(['offer', 'answer']), sdp: z.string().max(50_000) }) }),
  z.object({
    attempt: z.int(),
    candidate: z.object({ candidate: z.string().max(1000), sdpMid: z.string().max(100).nullable(), sdpMLineIndex: z.int().nullable() }),
  }),
  z.object({ again: z.literal(true) }),
])

/** Only between two who have both joined, and from the device that has the call to the one that has it there. */
export async function relaySignal({ app, db, account, device, args: { callId, to, signal } }: OperationCall<'callSignal'>): Promise<void> {
  const call = device.callId === callId ? await findCall(db.read, callId) : undefined
  const joined = call?.members.filter(({ state }) => state === 'joined').map(({ accountId }) => accountId) ?? []
  if (!joined.includes(account) || !joined.includes(to)) refuse(['通话已结束', 'The call has ended'], ImCode.notFound)
  app.devices.sendLive(to, 'onCallSignal', { callId, from: account, signal }, other => other.callId === callId)
}

const credentialsLast = 6 * 3600

export function iceServers({ settings, clock }: App, account: string): IceServer[] {
  const { stunUrl, turn } = settings
  const username = `${Math.floor(clock.now() / 1000) + credentialsLast}:${account}`
  return [
    ...(stunUrl ? [{ urls: stunUrl }] : []),
    ...(turn ? [{ urls: turn.url, username, credential: createHmac('sha1', turn.secret).update(username).digest('base64') }] : []),
  ]
}
