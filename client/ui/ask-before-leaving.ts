import { useEffect, useEffectEvent } from 'react'
import { confirm } from './dialogs.tsx'
import { texts } from './language.ts'
import { usePage } from './navigation.tsx'

const t = texts({
  title: ['放弃编辑？', 'Leave without saving?'],
  text: ['写好的内容不会保留。', 'What you wrote is not kept.'],
  leave: ['放弃', 'Leave'],
  stay: ['继续编辑', 'Stay'],
})

/** Going back asks first, as long as something would be lost. */
export function useAskBeforeLeaving(wouldLose: boolean): void {
  const page = usePage()
  const hold = useEffectEvent(() => {
    if (!wouldLose) return false
    void confirm({ title: t.title, text: t.text, ok: t.leave, cancel: t.stay, danger: true }).then(isSure => isSure && page.close())
    return true
  })
  useEffect(() => {
    page.onBack = () => hold()
  }, [page])
}
