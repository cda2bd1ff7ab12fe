import { makeAutoObservable, observableRef } from 'mobx'
import type { CallEnd, CallMember } from '#common/calls.ts'

/** Percent. At a lower volume, a person does not count as speaking. */
const speakingVolume = 20
const silentAfter = 1000

/** A person in a call, as the pages show them. */
export class CallPerson {
  state: CallMember['state'] = 'invited'
  /** Why the person has left, or did not join. */
  end: CallEnd | undefined
  /** The person's device has lost the connection. */
  isLost = false
  microphoneOn = false
  cameraOn = false
  isSpeaking = false
  /**
   * The video that `CallVideo` shows. May be missing while the camera is on: it has not arrived yet, or the bandwidth is too
   * low.
   */
  picture: MediaStreamTrack | undefined
  /** The audio from which captions are made. For this device's own user, `undefined` while the microphone is off. */
  voice: MediaStreamTrack | undefined
  /** Plays the audio, whichever page is shown. */
  #sound: HTMLAudioElement | undefined
  #voice: RTCRtpReceiver | undefined
  /** The browser's timestamp of the last received sound, and when it arrived, as of `performance.now()`. */
  #lastSound = { timestamp: 0, at: 0 }

  constructor(
    readonly accountId: string,
    readonly isMe: boolean,
  ) {
    makeAutoObservable(this, { picture: observableRef, voice: observableRef })
  }

  setAudio(voice: RTCRtpReceiver | undefined): void {
    if (this.#voice === voice) return
    this.#voice = voice
    this.voice = voice?.track
    if (this.#sound) this.#sound.srcObject = null
    this.#sound = voice && play(voice.track)
  }

  /** Checks whether the person is speaking. Called several times a second. */
  updateSpeaking(): void {
    const [heard] = this.#voice?.getSynchronizationSources() ?? []
    const now = performance.now()
    // Only compares timestamps with each other, because Safari does not count them from the same moment as other browsers.
    if (heard && heard.timestamp !== this.#lastSound.timestamp) this.#lastSound = { timestamp: heard.timestamp, at: now }
    const volume = 100 * Math.sqrt(heard?.audioLevel ?? 0)
    this.isSpeaking = volume >= speakingVolume && now - this.#lastSound.at < silentAfter
  }

  leave(): void {
    this.setAudio(undefined)
    this.picture = undefined
    this.isSpeaking = false
  }
}

function play(track: MediaStreamTrack): HTMLAudioElement {
  const sound = new Audio()
  sound.srcObject = new MediaStream([track])
  // Waits for the user's first tap if the browser plays no sound before it, as after a reload.
  sound.play().catch(() => document.addEventListener('click', () => void sound.play(), { once: true }))
  return sound
}
