import { observer } from 'mobx-react-lite'
import { useRef, useState } from 'react'
import { youthMode } from '#im/youth-mode.ts'
import { confirm, DialogFrame } from '#ui/dialogs.tsx'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { showAppToast } from '#ui/toast.tsx'
import { DigitBoxes } from './digit-boxes.tsx'
import { checkParentPassword, passwordLength, remainingWait, saveParentPassword } from './parent-password.ts'
import css from './youth-mode-dialogs.module.css'
import { t } from './youth-mode-texts.ts'

export async function askToTurnOn(): Promise<void> {
  const text = <div className={css.closes}>{t.closes}</div>
  if (await confirm({ title: t.turnOn, text, ok: t.next, dismissible: false })) await openOverlay('dialog', <TurnOnDialog />, { dismissible: false })
}
export const askToTurnOff = (): Promise<void> => openOverlay('dialog', <TurnOffDialog />)

const TurnOnDialog = observer(function TurnOnDialog() {
  const dialog = usePage()
  const [password, setPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  const second = useRef<HTMLInputElement>(null)
  const choose = (password: string) => {
    setPassword(password)
    if (password.length === passwordLength) second.current?.focus()
  }
  const turnOn = async () => {
    if (password.length < passwordLength) return showAppToast(t.sixDigits)
    if (repeated.length < passwordLength) return showAppToast(t.repeat)
    if (repeated !== password) {
      setRepeated('')
      second.current?.focus()
      return showAppToast(t.different)
    }
    await saveParentPassword(password)
    youthMode.turn(true)
    dialog.close()
    showAppToast(t.turnedOn)
  }
  return (
    <DialogFrame title={t.newPassword} ok={t.confirmOn} onOk={turnOn} onCancel={() => dialog.close()}>
      <DigitBoxes label={t.choose} value={password} onChange={choose} autoFocus />
      <DigitBoxes ref={second} label={t.repeat} value={repeated} onChange={setRepeated} />
    </DialogFrame>
  )
})

const TurnOffDialog = observer(function TurnOffDialog() {
  const dialog = usePage()
  const [password, setPassword] = useState('')
  const digits = useRef<HTMLInputElement>(null)
  const turnOff = async () => {
    if (password.length < passwordLength) return showAppToast(t.sixDigits)
    if (!(await checkParentPassword(password))) {
      setPassword('')
      digits.current?.focus()
      const wait = remainingWait()
      return showAppToast(wait > 0 ? t.wait(Math.ceil(wait / 60_000)) : t.wrong)
    }
    youthMode.turn(false)
    dialog.close()
    showAppToast(t.turnedOff)
  }
  return (
    <DialogFrame title={t.turnOff} ok={t.confirmOff} onOk={turnOff} onCancel={() => dialog.close()}>
      <DigitBoxes ref={digits} label={t.enter} value={password} onChange={setPassword} autoFocus />
    </DialogFrame>
  )
})
