import { Pencil } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import { Egg } from '#client/spirit/drawing/egg.tsx'
import type { Mood } from '#client/spirit/drawing/face.tsx'
import { Spirit } from '#client/spirit/drawing/spirit.tsx'
import { SpiritOutline } from '#client/spirit/drawing/spirit-outline.tsx'
import { type ChatSpirit, type SpiritConfig, type SpiritPair, spiritNameLength } from '#common/spirit/records.ts'
import { IconButton } from '#ui/button.tsx'
import { editText } from '#ui/text-sheet.tsx'
import css from './hero.module.css'
import type { SpiritModel } from './spirit-model.ts'
import { t } from './spirit-texts.ts'

interface HeroProps {
  raising: SpiritModel
  pair: SpiritPair
  config: SpiritConfig
  /** Makes the heading the title of the page for screen readers. Missing while the title bar shows the title. */
  titleId: string | undefined
}

/** The large picture of the virtual pet. Before it hatches, shows the egg, and after it has left, an outline. */
export const Hero = observer(function Hero({ raising, pair, config, titleId }: HeroProps) {
  const { spirit, isFrozen, mayAdopt, comesBack, chatDays, unlockDays, todayMySpoke: mine, todayPeerSpoke: theirs } = pair
  if (!spirit || spirit.status === 'GONE') {
    return (
      <header className={css.hero}>
        <div className={css.halo} data-state={spirit && 'GONE'}>
          {spirit ? <SpiritOutline look={spirit.look} /> : <Egg progress={chatDays / unlockDays} mine={mine} theirs={theirs} />}
        </div>
        <h2 id={titleId}>{spirit ? t.gone : mayAdopt ? t.title : t.hatching}</h2>
        <p>{spirit ? comesBack && t.goneAbout : !mayAdopt && !isFrozen && t.hatchingAbout}</p>
      </header>
    )
  }
  const { name, level, status, look, stage, daysLeft = 0 } = spirit
  const { joy, gained } = raising
  const rename = () =>
    editText({
      title: t.rename,
      label: t.name,
      placeholder: t.newName,
      value: name,
      maxLength: spiritNameLength,
      ok: t.ok,
      save: text => raising.rename(text),
    })
  return (
    <header className={css.hero}>
      <div className={css.halo} data-state={joy ?? status} style={{ '--left': daysLeft / config.declineDurationDays } as CSSProperties}>
        {status === 'DECLINING' && <Ring />}
        <Spirit look={look} stage={stage} mood={moodOf(spirit, pair, joy)} mine={mine} theirs={theirs} />
        {joy && <b className={css.gain}>{t.gain(gained)}</b>}
      </div>
      <h2 id={titleId}>
        {name}
        <span key={level} className={css.level}>
          Lv.{level}
        </span>
        {status !== 'FROZEN' && (
          <IconButton label={t.rename} onTap={() => void rename()}>
            <Pencil />
          </IconButton>
        )}
      </h2>
      <span className={css.status} data-status={status}>
        {{ ACTIVE: t.lively, DECLINING: t.weak, FROZEN: t.frozen }[status]}
      </span>
    </header>
  )
})

function moodOf({ status }: ChatSpirit, { todayMySpoke, todayPeerSpoke }: SpiritPair, joy: SpiritModel['joy']): Mood {
  if (joy) return joy === 'PLAY' ? 'playing' : 'touched'
  if (status === 'DECLINING') return 'missing'
  if (status === 'FROZEN') return 'asleep'
  return todayMySpoke && todayPeerSpoke ? 'happy' : 'calm'
}

/** A ring that shrinks with the days that are left until the virtual pet leaves. */
const Ring = () => (
  <svg className={css.ring} viewBox="0 0 100 100" aria-hidden="true">
    <circle cx="50" cy="50" r="48" pathLength="1" />
    <circle cx="50" cy="50" r="48" pathLength="1" />
  </svg>
)
