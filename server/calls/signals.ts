import { createHmac } from 'node:crypto'
import { z } from 'zod'
import type { IceServer } from '#common/calls.ts'
import type { Reader } from '#server/core/database.ts'
import type { Device } from '#server/core/devices.ts'
import type { OperationCall } from '#server/core/operations.ts'
import { forwarderOf } from './forwarder.ts'
import { refuseEnded } from './rules.ts'
import { callOf, findCall, type StoredCall } from './tables.ts'

export const Signal = z.union([
  z.object({ attempt: z.int(), description: z.object({ type: z.enum(['offer', 'answer']), sdp: z.string().max(50_000) }) }),
  z.object({
    attempt: z.int(),
    candidate: z.object({ candidate: z.string().max(1000), sdpMid: z.string().max(100).nullable(), sdpMLineIndex: z.int().nullable() }),
  }),
  z.object({ again: z.literal(true) }),
])

export const ForwarderMessage = z.discriminatedUnion('is', [
  z.object({ is: z.literal('join') }),
  z.object({ is: z.literal('answer'), sdp: z.string().max(100_000) }),
])

/** Passes signalling data from one member's browser to another one. Both devices must be in the call. */
export async function relaySignal({ app, db, account, device, args: { callId, to, signal } }: OperationCall<'callSignal'>): Promise<void> {
  await requireJoined(db.read, device, callId, account, to)
  app.devices.sendLive(to, 'onCallSignal', { callId, from: account, signal }, other => other.callId === callId)
}

/** Messages from one account to the media process, twice what a browser needs on a bad connection. More are refused. */
const mostMediaMessagesEachMinute = 60

export async function tellForwarder({ app, db, account, device, args: { callId, message } }: OperationCall<'callForwarder'>): Promise<void> {
  app.limits.take(`connections of ${account} to calls`, mostMediaMessagesEachMinute, 60_000)
  const { forwarder } = await requireJoined(db.read, device, callId, account)
  if (forwarder) forwarderOf(app).send(forwarder, { callId, accountId: account, message })
}

async function requireJoined(db: Reader, device: Device, callId: string, ...accounts: string[]): Promise<StoredCall> {
  const call = device.callId === callId ? await findCall(db, callId) : undefined
  const joined = call?.members.filter(({ state }) => state === 'joined').map(({ accountId }) => accountId) ?? []
  return call && accounts.every(account => joined.includes(account)) ? call : refuseEnded()
}

const credentialLifetime = 6 * 3600

/** Returns STUN and TURN servers. Only for accounts in a call or being called, because relayed data costs the operator money. */
export async function getIceServers({ app: { settings, clock }, db, account }: OperationCall<'getIceServers'>): Promise<IceServer[]> {
  if (!(await callOf(db.read, account))) refuseEnded()
  const { stunUrl, turn } = settings
  const username = `${Math.floor(clock.now() / 1000) + credentialLifetime}:${account}`
  return [
    ...(stunUrl ? [{ urls: stunUrl }] : []),
    ...(turn ? [{ urls: turn.url, username, credential: createHmac('sha1', turn.secret).update(username).digest('base64') }] : []),
  ]
}
