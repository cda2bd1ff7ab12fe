import { makeAutoObservable, runInAction } from 'mobx'
import { useEffect } from 'react'
import { t } from '#client/chat/voice/voice-texts.ts'
import { offerVip } from '#client/vip/offer-vip.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { ask, type BackendResult } from '#net/backend.ts'
import { stored } from '#platform/storage.ts'

class Offer {
  /** As the service said last, so that no button appears late, under somebody's finger. */
  isThere = stored.flag('voice_to_text')
  #isAsked = false

  constructor() {
    makeAutoObservable(this)
  }

  /** Once in each run. */
  async look(): Promise<void> {
    if (this.#isAsked) return
    this.#isAsked = true
    const { data } = await ask('GET /api/common/config')
    if (data) runInAction(() => (this.isThere = data.features.voiceToText === true))
    else this.#isAsked = false
    stored.setFlag('voice_to_text', this.isThere)
  }
}
const offer = new Offer()

/** Whether the operator has a service for it: otherwise nothing in the app speaks of it. Observable. */
export function useVoiceToText(): boolean {
  useEffect(() => void offer.look(), [])
  return offer.isThere
}

/** Nobody speaks for a minute to learn that it takes more. */
export function mayTurnVoiceToText(): boolean {
  const isVip = people.badgesOf(session.accountId).vip
  if (!isVip) void offerVip(t.takesVip)
  return isVip
}

/** The service itself takes up to a minute. */
const patience = 90_000

/** What was said in a recording, "" when nothing was. Every refusal has a message to show. */
export function voiceToText(recording: Blob): Promise<BackendResult<string>> {
  const form = new FormData()
  form.append('file', recording, `speech.${/mp4/.test(recording.type) ? 'm4a' : 'webm'}`)
  return ask('POST /api/upload/voice-to-text', {}, { form, timeLimit: patience })
}
