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
  /** What stands on the wheels now: the sheet closes with it. */
  answer: unknown
  children: ReactNode
}

/** Asks for something that wheels are turned to. */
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
