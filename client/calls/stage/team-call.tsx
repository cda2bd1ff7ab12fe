import { AudioLines, Mic, MicOff, PhoneOff, SwitchCamera, Video, VideoOff, Volume1, Volume2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import type { CallPerson } from '#client/calls/call-person.ts'
import { imTexts } from '#im/failure-text.ts'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import type { CallProps } from './call-page.tsx'
import { CallTop } from './call-top.tsx'
import css from './controls.module.css'
import { Portrait } from './portrait.tsx'
import { RoundButton } from './round-button.tsx'
import tileCss from './team-call.module.css'
import { t } from './texts.ts'
import { placeTiles, type Tile, totalWidth } from './tiles.ts'

/** The page of a team call, with a tile for each person. A tap on a tile makes it large. */
export const TeamCall = observer(function TeamCall({ call, shown }: CallProps) {
  const { view } = shown
  const { people: members } = call
  const large = members.findIndex(({ accountId }) => accountId === view.largeId)
  const { height, tiles } = placeTiles(members.length, large)
  return (
    <>
      <CallTop call={call} shown={shown} />
      <div className={tileCss.room}>
        <div className={tileCss.tiles} style={{ '--height': height / totalWidth } as CSSProperties}>
          {members.map((person, index) => (
            <PersonTile
              key={person.accountId}
              call={call}
              shown={shown}
              person={person}
              tile={tiles[index] as Tile}
              height={height}
              isLarge={index === large}
              onTap={() => view.tapPerson(person.accountId)}
            />
          ))}
        </div>
      </div>
      <TeamControls call={call} shown={shown} />
    </>
  )
})

const inPercent = ({ left, top, width, height }: Tile, whole: number): CSSProperties => ({
  left: `${(left / totalWidth) * 100}%`,
  top: `${(top / whole) * 100}%`,
  width: `${(width / totalWidth) * 100}%`,
  height: `${(height / whole) * 100}%`,
})

interface PersonTileProps extends CallProps {
  person: CallPerson
  tile: Tile
  /** The height of all tiles together. */
  height: number
  isLarge: boolean
  onTap: () => void
}

const PersonTile = observer(function PersonTile({ call, person, tile, height, isLarge, onTap }: PersonTileProps) {
  const { accountId, state, isLost, isMe, isSpeaking, cameraOn } = person
  const name = people.nameOf(accountId)
  return (
    <div className={tileCss.tile} style={inPercent(tile, height)} data-speaking={isSpeaking || undefined}>
      <button type="button" aria-label={name} aria-pressed={isLarge} onClick={onTap}>
        <Portrait call={call} person={person}>
          <PersonAvatar accountId={accountId} size={tile.width} />
        </Portrait>
        {(state === 'invited' || isLost) && (
          <span className={tileCss.waiting} role="img" aria-label={isLost ? imTexts.connecting : t.waiting}>
            <i />
            <i />
            <i />
          </span>
        )}
        <span className={tileCss.name}>
          {isSpeaking && <AudioLines />}
          {isLarge && <b>{name}</b>}
        </span>
      </button>
      {isMe && cameraOn && call.own.hasSecondCamera && (
        <button type="button" className={tileCss.switch} aria-label={t.switchCamera} onClick={() => void call.switchCamera()}>
          <SwitchCamera />
        </button>
      )}
    </div>
  )
})

const TeamControls = observer(function TeamControls({ call, shown }: CallProps) {
  const { me, speakerOn, status } = call
  return (
    <div className={css.controls} data-columns="4">
      <RoundButton
        icon={me.microphoneOn ? <Mic /> : <MicOff />}
        label={me.microphoneOn ? t.micOn : t.micOff}
        isOff={!me.microphoneOn}
        onTap={() => void call.setMicrophone(!me.microphoneOn)}
      />
      <RoundButton
        icon={speakerOn ? <Volume2 /> : <Volume1 />}
        label={speakerOn ? t.speakerOn : t.speakerOff}
        onTap={() => call.setSpeaker(!speakerOn)}
      />
      <RoundButton
        icon={me.cameraOn ? <Video /> : <VideoOff />}
        label={me.cameraOn ? t.cameraOn : t.cameraOff}
        disabled={status !== 'connected'}
        onTap={() => void call.setCamera(!me.cameraOn)}
      />
      <RoundButton icon={<PhoneOff />} label={t.hangUp} look="hang-up" onTap={() => shown.hangUp()} />
    </div>
  )
})
