import { AudioLines, Square } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useVoiceToText } from '#client/chat/ai/voice-to-text.ts'
import type { InputModel } from '#client/chat/input-bar/input-model.ts'
import { Spinner } from '#ui/spinner.tsx'
import css from './dictate-button.module.css'
import { Dictation } from './dictation.ts'
import { t } from './voice-texts.ts'

/** Dictation: adds what the user says to the text. */
export const DictateButton = observer(function DictateButton({ input }: { input: InputModel }) {
  const [dictation] = useState(() => new Dictation(text => input.append(text)))
  const { state } = dictation
  useEffect(() => () => dictation.close(), [dictation])
  const isOffered = useVoiceToText()
  if (!isOffered) return null
  const isListening = state === 'listening'
  return (
    <>
      {isListening && (
        <span className={css.tip} role="status">
          {t.finish}
        </span>
      )}
      <button
        type="button"
        className={css.button}
        aria-label={isListening ? t.finish : t.dictate}
        data-listening={isListening || undefined}
        onMouseDown={event => event.preventDefault()}
        onClick={() => void dictation.tap()}
      >
        {state === 'writing' ? <Spinner small /> : isListening ? <Square /> : <AudioLines />}
      </button>
    </>
  )
})
