import { useEffect, useEffectEvent } from 'react'
import { confirm } from './dialogs.tsx'
import { texts } from './language.ts'
import { usePage } from './navigation.tsx'
import { useRunning } from './running.ts'

const t = texts({
  title: ['放弃编辑？', 'Leave without saving?'],
  text: ['写好的内容不会保留。', 'What you wrote is not kept.'],
  leave: ['放弃', 'Leave'],
  stay: ['继续编辑', 'Stay'],
})

/** Going back asks first when something would be lost, and waits while it is being saved, by what this answers. */
export function useAskBeforeLeaving(wouldLose: boolean, save?: () => Promise<unknown>): ReturnType<typeof useRunning> {
  const page = usePage()
  const saving = useRunning(save)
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
