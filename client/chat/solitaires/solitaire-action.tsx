import { Check } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { MessageAction } from '#client/chat/bubbles/message-action.tsx'
import { readSolitaireMark } from '#common/solitaires.ts'
import type { Message } from '#im/sdk/types.ts'
import { showAppToast } from '#ui/toast.tsx'
import { solitaires } from './solitaires.ts'
import { t } from './solitaires-texts.ts'

/** A button below another member's sign-up list. It adds the user to the list. */
export const SolitaireAction = observer(function SolitaireAction({ message }: { message: Message }) {
  const id = (!message.isSelf && readSolitaireMark(message.serverExtension)?.id) || ''
  const solitaire = solitaires.snapshots.all.get(id)
  const isUnknown = id !== '' && !solitaire
  // Loads the list, because the message does not tell whether the user is on it.
  useEffect(() => {
    if (isUnknown) void solitaires.load(id)
  }, [id, isUnknown])
  if (!id) return null
  if (solitaire && solitaire.status !== 1) return <MessageAction>{t.over}</MessageAction>
  if (solitaire?.joined) {
    return (
      <MessageAction>
        <Check />
        {t.joined}
      </MessageAction>
    )
  }
  const join = async () => {
    const failure = await solitaires.join(id)
    if (failure) showAppToast(failure)
  }
  return (
    <MessageAction busy={solitaires.joining.has(id)} onTap={() => void join()}>
      {t.join}
    </MessageAction>
  )
})
