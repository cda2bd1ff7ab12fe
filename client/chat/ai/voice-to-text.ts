import { makeAutoObservable, runInAction } from 'mobx'
import { useEffect } from 'react'
import { t } from '#client/chat/voice/voice-texts.ts'
import { offerVip } from '#client/vip/offer-vip.ts'
import { ownBenefit } from '#client/vip/own-benefit.ts'
import { ask, type BackendResult } from '#net/backend.ts'
import { whenIdle } from '#platform/idle.ts'
import { stored } from '#platform/storage.ts'

class SpeechRecognition {
  /** Whether the server recognises speech. Starts with the stored answer, because a button that appears late may catch a tap. */
  isThere = stored.flag('voice_to_text')
  #isAsked = false

  constructor() {
    makeAutoObservable(this)
  }

  /** Asks the server whether it recognises speech, once after each start of the app. */
  async load(): Promise<void> {
    if (this.#isAsked) return
    this.#isAsked = true
    await whenIdle()
    const { data } = await ask('GET /api/common/config')
    if (data) runInAction(() => (this.isThere = data.features.voiceToText === true))
    else this.#isAsked = false
    stored.setFlag('voice_to_text', this.isThere)
  }
}
const speechRecognition = new SpeechRecognition()

/** Whether the operator has set up speech recognition. If not, the app hides all buttons for it. Observable. */
export function useVoiceToText(): boolean {
  useEffect(() => void speechRecognition.load(), [])
  return speechRecognition.isThere
}

/** Returns false and offers VIP, a paid membership, if the user does not have it. Called before recording, so that nobody speaks in vain. */
export function ensureVipForSpeech(): boolean {
  const isAllowed = ownBenefit('voiceToText')
  if (!isAllowed) void offerVip(t.takesVip)
  return isAllowed
}

/** Milliseconds to wait for the text. Speech recognition may take a minute. */
const timeout = 90_000

/** Returns the text of a recording, or "" if nothing was said. If the server refuses, its reply has a message for the user. */
export function voiceToText(recording: Blob): Promise<BackendResult<string>> {
  const form = new FormData()
  form.append('file', recording, `speech.${/mp4/.test(recording.type) ? 'm4a' : 'webm'}`)
  return ask('POST /api/upload/voice-to-text', {}, { form, timeLimit: timeout })
}
