import { makeAutoObservable, observableRef } from 'mobx'
import type { CallEnd, CallMember } from '#common/calls.ts'

const mutedBelow = 20
const quietAfter = 1000

/** Somebody in a call, as the pages show them. */
export class CallPerson {
  state: CallMember['state'] = 'invited'
  /** Why they have left, or never came. */
  end: CallEnd | undefined
  microphoneOn = false
  cameraOn = false
  isSpeaking = false
  /** For a `CallVideo`. With the camera on, it may still be on its way, or the line too weak for it. */
  picture: MediaStreamTrack | undefined
  /** For who writes down what is said. None while the own microphone is off. */
  voice: MediaStreamTrack | undefined
  /** Heard whichever page is shown. */
  #sound: HTMLAudioElement | undefined
  #voice: RTCRtpReceiver | undefined

  constructor(
    readonly accountId: string,
    readonly isMe: boolean,
  ) {
    makeAutoObservable(this, { picture: observableRef, voice: observableRef })
  }

  hear(voice: RTCRtpReceiver | undefined): void {
    if (this.#voice === voice) return
    this.#voice = voice
    this.voice = voice?.track
    if (this.#sound) this.#sound.srcObject = null
    this.#sound = voice && play(voice.track)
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

function play(track: MediaStreamTrack): HTMLAudioElement {
  const sound = new Audio()
  sound.srcObject = new MediaStream([track])
  // A page that was loaded anew may have to be touched first.
  sound.play().catch(() => document.addEventListener('click', () => void sound.play(), { once: true }))
  return sound
}
