import { makeAutoObservable, observableRef } from 'mobx'
import type { CallMember } from '#common/calls.ts'

const mutedBelow = 20
const quietAfter = 1000

/** Somebody in a call, as the pages show them. */
export class CallPerson {
  state: CallMember['state'] = 'invited'
  microphoneOn = false
  cameraOn = false
  isSpeaking = false
  /** For a `CallVideo`. With the camera on, it may still be on its way, or the line too weak for it. */
  picture: MediaStreamTrack | undefined
  /** Heard whichever page is shown. */
  readonly #sound = new Audio()
  #voice: RTCRtpReceiver | undefined

  constructor(
    readonly accountId: string,
    readonly isMe: boolean,
  ) {
    makeAutoObservable(this, { picture: observableRef })
  }

  hear(voice: RTCRtpReceiver | undefined): void {
    if (this.#voice === voice) return
    this.#voice = voice
    this.#sound.srcObject = voice ? new MediaStream([voice.track]) : null
    // A page that was loaded anew has to be touched first.
    if (voice) this.#sound.play().catch(() => document.addEventListener('click', () => void this.#sound.play(), { once: true }))
  }

  /** Marks who speaks: asked for several times a second. */
  listen(): void {
    const [heard] = this.#voice?.getSynchronizationSources() ?? []
    const volume = 100 * Math.sqrt(heard?.audioLevel ?? 0)
    this.isSpeaking = heard !== undefined && volume >= mutedBelow && performance.timeOrigin + performance.now() - heard.timestamp < quietAfter
  }

  leave(): void {
    this.hear(undefined)
    this.picture = undefined
    this.isSpeaking = false
  }
}
