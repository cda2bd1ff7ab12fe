import { makeAutoObservable, observableRef } from 'mobx'
import { type Call, CallEnd, CallType } from '#common/calls.ts'
import { ImCode, succeeded } from '#common/im/codes.ts'
import { attempt } from '#im/attempt.ts'
import { im } from '#im/sdk/im.ts'
import type { Im, ImResult } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { permissionStatus } from '#platform/permissions.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { endText } from './end-texts.ts'
import { OngoingCall } from './ongoing-call.ts'
import { OwnMedia } from './own-media.ts'

const t = texts({
  inCall: ['用户已在通话中', 'User is already in a call'],
  notCalled: ['呼叫失败', 'The call failed'],
  notAccepted: ['接听失败', 'The call could not be answered'],
})

/** The call of this device. There is never more than one. */
export class Calls {
  current: OngoingCall | undefined
  #isStarting = false

  constructor(private readonly service: Pick<Im, 'call' | 'on'> = im) {
    makeAutoObservable<this, 'service'>(this, { current: observableRef, service: false })
  }

  /** Calls somebody, or members of a team. False when nothing rings: the person has been told why. */
  async call(callType: CallType, accountIds: string[], teamId?: string): Promise<boolean> {
    if (this.current || this.#isStarting) {
      showAppToast(t.inCall)
      return false
    }
    this.#isStarting = true
    const own = new OwnMedia()
    const callId = crypto.randomUUID()
    const isDone =
      (await open(own, callType, teamId)) &&
      (await this.take(own, () => this.service.call('callInvite', { callId, callType, accountIds, teamId }), t.notCalled))
    this.#isStarting = false
    return isDone
  }

  async accept(): Promise<boolean> {
    const call = this.current
    if (call?.status !== 'incoming' || this.#isStarting) return false
    const { callId, callType, teamId, own } = call
    this.#isStarting = true
    const isDone = (await open(own, callType, teamId)) && (await this.take(own, () => this.service.call('callAccept', { callId }), t.notAccepted))
    this.#isStarting = false
    return isDone
  }

  /** Cancels, refuses or leaves. Here it is over at once, whatever the network does. */
  hangUp(): void {
    const { callId } = this.current ?? {}
    this.leave()
    if (callId) void this.service.call('callHangup', { callId })
  }

  /** From now on, and for the call that is there already. */
  start(): void {
    const { service } = this
    service.on('onCallChanged', ({ call }) => this.follow(call))
    service.on('onCallEnd', ({ callId, reason }) => this.end(callId, reason))
    service.on('onCallSignal', ({ callId, signal }) => this.with(callId)?.hearPeer(signal))
    service.on('onCallForwarder', ({ callId, message }) => this.with(callId)?.hearForwarder(message))
    service.on('onDataSync', () => void this.catchUp())
    void this.catchUp()
  }

  private with(callId: string): OngoingCall | undefined {
    return this.current?.callId === callId ? this.current : undefined
  }

  /** After a time in which the service could not tell anything. */
  private async catchUp(): Promise<void> {
    const { current } = this
    const isIn = current && current.status !== 'incoming'
    const answer: ImResult<Call | null> = isIn
      ? await this.service.call('callResume', { callId: current.callId })
      : await this.service.call('getCall')
    if (answer.data) this.follow(answer.data)
    else if (current && (succeeded(answer.code) || answer.code === ImCode.notFound)) this.end(current.callId, CallEnd.disconnected)
  }

  /** Asks to be in a call; the person learns why when it comes to nothing. */
  private async take(own: OwnMedia, ask: () => Promise<ImResult<Call>>, failed: string): Promise<boolean> {
    let call: Call | undefined
    const isTaken = await attempt(async () => {
      const answer = await ask()
      call = answer.data
      return answer
    }, failed)
    if (isTaken && call) this.follow(call, own)
    else own.close()
    return isTaken
  }

  private follow(call: Call, own?: OwnMedia): void {
    const me = call.members.find(({ accountId }) => accountId === session.accountId)
    if (!me) return
    if (this.current) {
      if (this.current.callId === call.callId) this.current.follow(call)
    } else if (own || me.state === 'invited') {
      this.current = new OngoingCall(call, me.accountId, own ?? new OwnMedia(), this.service)
    }
    if (me.state === 'left' && own) this.end(call.callId, me.end ?? CallEnd.normal)
  }

  private end(callId: string, reason: CallEnd): void {
    if (this.current?.callId !== callId) return
    const text = endText(reason, this.current.record, session.accountId)
    this.leave()
    showAppToast(text)
  }

  private leave(): void {
    this.current?.close()
    this.current = undefined
  }
}

/** Opens what the call needs. Without a microphone there is none, except in a team, where one can also just listen. */
async function open(own: OwnMedia, callType: CallType, teamId?: string): Promise<boolean> {
  const isVideo = callType === CallType.video && !teamId
  const devices = isVideo ? (['microphone', 'camera'] as const) : (['microphone'] as const)
  const isAllowed = (await Promise.all(devices.map(permissionStatus))).every(status => status === 'granted')
  const opened = Promise.all([own.setMicrophone(true), isVideo && own.setCamera(true)])
  // Where the browser does not ask the person first, phones ring meanwhile.
  return isAllowed || (await opened)[0] || teamId !== undefined
}

export const calls = new Calls()
calls.start()
session.onReset(() => calls.hangUp())
