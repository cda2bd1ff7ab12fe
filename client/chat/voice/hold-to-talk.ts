import { makeAutoObservable } from 'mobx'
import { voicePlayer } from '#client/chat/bubbles/voice-player.ts'
import { log } from '#platform/log.ts'
import type { Microphone, Recording } from '#platform/microphone.ts'
import { showAppToast } from '#ui/toast.tsx'
import { VoiceRecorder } from './voice-recorder.ts'
import { noMicrophoneText, t } from './voice-texts.ts'

/** Diameter of the button in pixels. If the finger is lifted outside it, nothing is sent. */
export const buttonSize = 103
const shortestRecording = 1000

/** Records a voice message while the user holds the button, and sends it when the finger is lifted. */
export class HoldToTalk {
  isHeld = false
  /** The finger has slid away from the button. */
  isOutside = false
  readonly recorder: VoiceRecorder
  readonly #send

  constructor(send: (recording: Recording) => void, openMicrophone?: () => Promise<Microphone>) {
    this.#send = send
    this.recorder = new VoiceRecorder(() => void this.release(), openMicrophone)
    makeAutoObservable(this, { recorder: false })
  }

  async press(): Promise<void> {
    if (this.isHeld) return
    voicePlayer.stop()
    this.isHeld = true
    this.isOutside = false
    try {
      await this.recorder.start()
    } catch (error) {
      log(`[Voice] ${error}`)
      this.letGo()
      showAppToast(await noMicrophoneText(error))
    }
  }

  /** `distance` is how far the finger is from the middle of the button, in pixels. */
  move(distance: number): void {
    this.isOutside = distance > buttonSize / 2
  }

  /** Called when the finger is lifted, or at the time limit. `isCancelled`: the phone interrupted the touch, as for a call. */
  async release(isCancelled = false): Promise<void> {
    if (!this.isHeld) return
    this.letGo()
    const { isOutside } = this
    const recording = await this.recorder.stop()
    if (!recording || isOutside) return
    if (recording.ms <= shortestRecording) showAppToast(t.tooShort)
    else if (!isCancelled) this.#send(recording)
  }

  private letGo(): void {
    this.isHeld = false
  }
}
