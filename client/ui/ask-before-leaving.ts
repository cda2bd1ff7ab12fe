import { useEffect, useEffectEvent } from 'react'
import { useBusyAction } from './busy-action.ts'
import { confirm } from './dialogs.tsx'
import { texts } from './language.ts'
import { usePage } from './navigation.tsx'

const t = texts({
  title: ['放弃编辑？', 'Leave without saving?'],
  text: ['写好的内容不会保留。', 'What you wrote is not kept.'],
  leave: ['放弃', 'Leave'],
  stay: ['继续编辑', 'Stay'],
})

/**
 * Asks for confirmation before the page closes, if unsaved changes would be lost. Returns a function that runs `save`, and
 * whether `save` is running. While it runs, the person cannot go back.
 */
export function useAskBeforeLeaving(wouldLose: boolean, save?: () => Promise<unknown>): ReturnType<typeof useBusyAction> {
  const page = usePage()
  const saving = useBusyAction(save)
  const [, isSaving] = saving
  const hold = useEffectEvent(() => {
    if (wouldLose && !isSaving) void ask()
    return wouldLose || isSaving
  })
  const ask = async () => {
    if (await confirm({ title: t.title, text: t.text, ok: t.leave, cancel: t.stay, danger: true })) page.close()
  }
  useEffect(() => {
    page.onBack = () => hold()
  }, [page])
  return saving
}
