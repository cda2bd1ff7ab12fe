import { makeAutoObservable } from 'mobx'
import { voicePlayer } from '#client/chat/bubbles/voice-player.ts'
import { log } from '#platform/log.ts'
import type { Microphone, Recording } from '#platform/microphone.ts'
import { showAppToast } from '#ui/toast.tsx'
import { VoiceRecorder } from './voice-recorder.ts'
import { noMicrophoneText, t } from './voice-texts.ts'

/** The button that is held; beside it, lifting the finger sends nothing. */
export const buttonSize = 103
const shortest = 1000

/** Records while a finger lies on the button, and sends when it is lifted there. */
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

  /** How far the finger is from the middle of the button. */
  move(distance: number): void {
    this.isOutside = distance > buttonSize / 2
  }

  /** Also when the time is up. `isCancelled` when the phone has taken the finger away, such as for a call. */
  async release(isCancelled = false): Promise<void> {
    if (!this.isHeld) return
    this.letGo()
    const { isOutside } = this
    const recording = await this.recorder.stop()
    if (!recording || isOutside) return
    if (recording.ms <= shortest) showAppToast(t.tooShort)
    else if (!isCancelled) this.#send(recording)
  }

  private letGo(): void {
    this.isHeld = false
  }
}
