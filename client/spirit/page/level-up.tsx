import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import css from './level-up.module.css'
import { t } from './spirit-texts.ts'

const pieces = Array.from({ length: 24 }, (_, index) => index)
const colours = ['#2563eb', '#8b5cf6', '#34d399', '#f59e0b']

export const LevelUp = observer(function LevelUp({ level }: { level: number }) {
  return (
    <div className={css.levelUp} role="status">
      {pieces.map(piece => (
        <i
          key={piece}
          style={{ '--turn': `${piece * 15}deg`, '--far': `${130 + ((piece * 37) % 90)}px`, background: colours[piece % 4] } as CSSProperties}
        />
      ))}
      <p>
        {t.levelUp}
        <b>Lv.{level}</b>
      </p>
    </div>
  )
})
