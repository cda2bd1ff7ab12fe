import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Button } from './button.tsx'
import { texts } from './language.ts'
import { usePage } from './navigation.tsx'
import { SheetFrame } from './sheet-frame.tsx'

const t = texts({
  cancel: ['取消', 'Cancel'],
  ok: ['确定', 'OK'],
})

interface WheelSheetProps {
  title: string
  ok?: string
  /** The current value of the wheels. The sheet returns it when the person confirms. */
  answer: unknown
  children: ReactNode
}

/** A sheet for choosing a value with wheels. */
export const WheelSheet = observer(function WheelSheet({ title, ok = t.ok, answer, children }: WheelSheetProps) {
  const sheet = usePage<unknown>()
  return (
    <SheetFrame
      title={title}
      start={
        <Button look="quiet" onTap={() => sheet.close()}>
          {t.cancel}
        </Button>
      }
      end={
        <Button look="plain" onTap={() => sheet.close(answer)}>
          {ok}
        </Button>
      }
    >
      {children}
    </SheetFrame>
  )
})
