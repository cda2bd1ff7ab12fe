import { Captions as CaptionsIcon, CaptionsOff } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useVoiceToText } from '#client/chat/ai/voice-to-text.ts'
import { CallType } from '#common/calls.ts'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { IconButton } from '#ui/button.tsx'
import type { CallProps } from './call-page.tsx'
import { CallTop } from './call-top.tsx'
import { Captions } from './captions.ts'
import { CaptionsBox } from './captions-box.tsx'
import { Pictures } from './pictures.tsx'
import { callTitle, t } from './texts.ts'
import css from './two-people.module.css'
import { TwoPeopleControls } from './two-people-controls.tsx'

/** The page of a call between two people. */
export const TwoPeople = observer(function TwoPeople({ call, shown }: CallProps) {
  const { status, callType } = call
  // Remembers the other person, who may leave the call before the page has closed.
  const [peer] = useState(() => call.others[0])
  const [areControlsHidden, setControlsHidden] = useState(false)
  const [captions] = useState(() => peer && new Captions([peer, call.me], callType === CallType.video ? 280 : 400))
  useEffect(() => () => captions?.end(), [captions])
  const hasCaptions = useVoiceToText()
  if (!peer || !captions) return null
  const isConnected = status === 'connected'
  const hasPictures = callType === CallType.video && status !== 'incoming'
  return (
    <div className={css.stage} data-bare={areControlsHidden || undefined}>
      {hasPictures && <Pictures call={call} shown={shown} peer={peer} onTap={() => setControlsHidden(!areControlsHidden)} />}
      <div className={css.over}>
        {isConnected && (
          <CallTop call={call} shown={shown}>
            {hasCaptions && (
              <IconButton label={t.captions} onTap={() => captions.toggle()}>
                {captions.isOn ? <CaptionsIcon /> : <CaptionsOff />}
              </IconButton>
            )}
          </CallTop>
        )}
      </div>
      {!(hasPictures && isConnected) && (
        <div className={css.who}>
          <PersonAvatar accountId={peer.accountId} size={110} />
          <h1>{people.nameOf(peer.accountId)}</h1>
          {!isConnected && <p>{status === 'incoming' ? callTitle(call) : t.waiting}</p>}
        </div>
      )}
      <div className={css.over}>
        <TwoPeopleControls call={call} shown={shown} />
      </div>
      <CaptionsBox captions={captions} callType={callType} />
    </div>
  )
})
