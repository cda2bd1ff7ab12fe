import { observer } from 'mobx-react-lite'
import { CallType } from '#common/calls.ts'
import { people } from '#im/people/people.ts'
import { type Captions, spaceForCaptions } from './captions.ts'
import css from './captions-box.module.css'
import { useTapOrDrag } from './draggable-position.ts'

interface CaptionsBoxProps {
  captions: Captions
  callType: CallType
}

/** Shows the last sentences of a call, and who said them. */
export const CaptionsBox = observer(function CaptionsBox({ captions, callType }: CaptionsBoxProps) {
  const moving = useTapOrDrag(captions)
  const { sentences, left, bottom } = captions
  if (sentences.length === 0) return null
  return (
    <section
      className={css.box}
      data-voice={callType === CallType.audio || undefined}
      style={{ left, bottom: `min(${bottom}px, 100% - ${spaceForCaptions}px)` }}
      aria-live="polite"
      {...moving}
    >
      <div>
        {sentences.map(({ accountId, text }, index) => (
          <p key={index}>
            <b>{people.nameOf(accountId)}:</b>
            {text}
          </p>
        ))}
      </div>
    </section>
  )
})
