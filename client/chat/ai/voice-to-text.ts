import { t } from '#client/chat/voice/voice-texts.ts'
import { offerVip } from '#client/wallet/vip/offer-vip.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { ask, type BackendResult, dataOf, isDone } from '#net/backend.ts'
import { showAppToast } from '#ui/toast.tsx'

/** Nobody speaks for a minute to learn that nothing listens: they are told before. */
export async function mayTurnVoiceToText(): Promise<boolean> {
  const config = ask('GET /api/common/config')
  if (!(await isDone(config, t.notRecognised))) return false
  if (!(await dataOf(config)).features.voiceToText) showAppToast(t.notOffered)
  else if (people.badgesOf(session.accountId).vip) return true
  else void offerVip(t.takesVip)
  return false
}

/** The service itself takes up to a minute. */
const patience = 90_000

/** What was said in a recording, "" when nothing was. Every refusal has a message to show. */
export function voiceToText(recording: Blob): Promise<BackendResult<string>> {
  const form = new FormData()
  form.append('file', recording, `speech.${/mp4/.test(recording.type) ? 'm4a' : 'webm'}`)
  return ask('POST /api/upload/voice-to-text', {}, { form, timeLimit: patience })
}
