import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useAskBeforeLeaving } from './ask-before-leaving.ts'
import { Button } from './button.tsx'
import { Field, TextArea } from './field.tsx'
import { texts } from './language.ts'
import { openOverlay, usePage } from './navigation.tsx'
import { SheetFrame } from './sheet-frame.tsx'

const t = texts({ save: ['保存', 'Save'] })

interface TextQuestion {
  title: string
  label: string
  placeholder: string
  /** What stands there now. */
  value: string
  maxLength: number
  /** The keyboard that fits, on one line. */
  inputMode?: 'email'
  /** Of the button that saves. */
  ok?: string
  /** Gets what was written, without blanks around it. False: it was not taken, and the person has read why. */
  save: (text: string) => Promise<boolean>
}

/** More than this is written on several lines. */
const oneLine = 50

/** A sheet for one text. It stays open, with all that was written, until that is saved. */
export async function editText(question: TextQuestion): Promise<void> {
  await openOverlay('sheet', <TextSheet {...question} />)
}

const TextSheet = observer(function TextSheet({ title, ok = t.save, value, save, ...field }: TextQuestion) {
  const sheet = usePage()
  const [text, setText] = useState(value)
  const [known, setKnown] = useState<string | undefined>(value)
  const [submit, isSaving] = useAskBeforeLeaving(text.trim() !== value, async () => {
    if (text.trim() === known || (await save(text.trim()))) return sheet.close()
    // It may stand there all the same, when only the answer was lost: then whoever writes the old text means it.
    setKnown(undefined)
  })
  return (
    <SheetFrame
      title={title}
      end={
        <Button look="plain" busy={isSaving} onTap={submit}>
          {ok}
        </Button>
      }
    >
      <form
        onSubmit={event => {
          event.preventDefault()
          void submit()
        }}
      >
        {field.maxLength > oneLine ? (
          <TextArea {...field} value={text} onChange={setText} />
        ) : (
          <Field {...field} value={text} onChange={setText} counts autoFocus enterKeyHint="done" />
        )}
      </form>
    </SheetFrame>
  )
})
