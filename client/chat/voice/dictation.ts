import { makeAutoObservable } from 'mobx'
import { ensureVipForSpeech, voiceToText } from '#client/chat/ai/voice-to-text.ts'
import { voicePlayer } from '#client/chat/bubbles/voice-player.ts'
import { withExplanation } from '#client/media/permissions/explanation.tsx'
import { ReplyCode } from '#common/reply.ts'
import { log } from '#platform/log.ts'
import { showAppToast } from '#ui/toast.tsx'
import { VoiceRecorder } from './voice-recorder.ts'
import { noMicrophoneText, t } from './voice-texts.ts'

const shortestRecording = 1000

/** Converts to text what the user says between two taps. */
export class Dictation {
  state: 'idle' | 'starting' | 'listening' | 'writing' = 'idle'
  readonly #write
  readonly #recorder = new VoiceRecorder(() => void this.finish())

  constructor(write: (text: string) => void) {
    this.#write = write
    makeAutoObservable(this)
  }

  tap(): Promise<void> | undefined {
    if (this.state === 'idle') return this.start()
    if (this.state === 'listening') return this.finish()
    return undefined
  }

  /** Stops, and discards what is not converted to text yet. */
  close(): void {
    this.#recorder.close()
    this.turn('idle')
  }

  private async start(): Promise<void> {
    if (!ensureVipForSpeech()) return
    this.turn('starting')
    voicePlayer.stop()
    try {
      await withExplanation('voice', () => this.#recorder.open())
      if (this.state !== 'starting') return this.close()
      await this.#recorder.start()
      this.turn('listening')
    } catch (error) {
      log(`[Voice] ${error}`)
      this.close()
      showAppToast(await noMicrophoneText(error))
    }
  }

  private async finish(): Promise<void> {
    this.turn('writing')
    const recording = await this.#recorder.stop()
    this.#recorder.close()
    if (recording && recording.ms < shortestRecording) showAppToast(t.tooShort)
    else if (recording) await this.recognise(recording.sound)
    this.turn('idle')
  }

  private async recognise(sound: Blob): Promise<void> {
    const { code, data, message } = await voiceToText(sound)
    // Drops the text if the user has left the chat meanwhile.
    if (this.state !== 'writing') return
    if (code !== ReplyCode.ok) showAppToast(message ?? t.notRecognised)
    else if (data) this.#write(data)
    else showAppToast(t.nothingHeard)
  }

  private turn(state: Dictation['state']): void {
    this.state = state
  }
}
