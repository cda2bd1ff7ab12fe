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
  value: string
  maxLength: number
  /** Keyboard for fields with one line. */
  inputMode?: 'email'
  /** Label of the button that saves. */
  ok?: string
  /** Gets the trimmed text. Returns false if it was not saved, after telling the person why. */
  save: (text: string) => Promise<boolean>
}

/** Characters. With a higher `maxLength`, the field has several lines. */
const oneLine = 50

/** Opens a sheet to edit a text. It stays open until the text is saved. */
export async function editText(question: TextQuestion): Promise<void> {
  await openOverlay('sheet', <TextSheet {...question} />)
}

const TextSheet = observer(function TextSheet({ title, ok = t.save, value, save, ...field }: TextQuestion) {
  const sheet = usePage()
  const [text, setText] = useState(value)
  const [savedValue, setSavedValue] = useState<string | undefined>(value)
  const [submit, isSaving] = useAskBeforeLeaving(text.trim() !== value, async () => {
    if (text.trim() === savedValue || (await save(text.trim()))) return sheet.close()
    // The server may have saved the new text despite the error, so restoring the original one needs a request, too.
    setSavedValue(undefined)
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
