import { HandHeart, Lock, Volleyball } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type SpiritAction, spiritActions, unlockLevelOf } from '#common/spirit/growth.ts'
import type { ChatSpirit, SpiritConfig, SpiritPair } from '#common/spirit/records.ts'
import { useBusyAction } from '#ui/busy-action.ts'
import css from './care-tiles.module.css'
import type { SpiritModel } from './spirit-model.ts'
import { t } from './spirit-texts.ts'

interface CareProps {
  raising: SpiritModel
  spirit: ChatSpirit
  pair: SpiritPair
  config: SpiritConfig
}

/** Buttons to stroke the virtual pet and to play with it, a limited number of times a day. */
export const CareTiles = observer(function CareTiles(props: CareProps) {
  return (
    <div className={css.tiles}>
      {spiritActions.map(action => (
        <Tile key={action} action={action} {...props} />
      ))}
    </div>
  )
})

const Tile = observer(function Tile({ action, raising, spirit, pair, config }: CareProps & { action: SpiritAction }) {
  const [interact, runs] = useBusyAction(() => raising.interact(action))
  const { icon, title, gain, left } = {
    TOUCH: { icon: <HandHeart />, title: t.touch, gain: config.touchExp, left: pair.touchRemainToday },
    PLAY: { icon: <Volleyball />, title: t.play, gain: config.playExp, left: pair.playRemainToday },
  }[action]
  const isOpen = spirit.availableActions.includes(action)
  const opensAt = unlockLevelOf(action, config)
  const obstacle =
    spirit.status === 'FROZEN' ? t.asleepNow : !isOpen ? (opensAt ? t.fromLevel(opensAt) : t.tooSmall) : left < 1 ? t.usedUp : undefined
  return (
    <button
      type="button"
      className={css.tile}
      data-action={action}
      data-rests={obstacle !== undefined || undefined}
      disabled={obstacle !== undefined || runs || raising.joy !== undefined}
      onClick={() => void interact()}
    >
      <span className={css.round}>
        {icon}
        {spirit.status === 'FROZEN' ? <i>{t.asleep}</i> : isOpen ? <i>{left || t.noneLeft}</i> : <Lock />}
      </span>
      <b>{title}</b>
      <span>{t.gain(gain)}</span>
      <small>{obstacle ?? t.left(left)}</small>
    </button>
  )
})
