import { ask, dataOf, isDone } from '#net/backend.ts'
import { decide } from '#ui/dialogs.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { t } from './scanner-texts.ts'

/** Asks whether the browser that shows this ticket may sign in as me; true when it does. Whoever has turned away is asked nothing. */
export async function confirmDesktopSignIn(ticket: string, signal: AbortSignal): Promise<boolean> {
  const scanned = ask('POST /api/auth/qr/scan', { ticket })
  if (!(await isDone(scanned, t.notScanned)) || signal.aborted) return false
  const { loginClientLabel: client = t.computer } = await dataOf(scanned)
  const isWanted = await decide({ title: t.confirmTitle, text: t.confirmText(client), ok: t.confirm })
  if (isWanted === false) void ask('POST /api/auth/qr/confirm', { ticket, confirm: false })
  if (!isWanted) return false
  if (!(await isDone(ask('POST /api/auth/qr/confirm', { ticket, confirm: true }), t.notConfirmed))) return false
  showAppToast(t.signedIn)
  return true
}
