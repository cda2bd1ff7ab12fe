import { Spirit } from '#client/spirit/drawing/spirit.tsx'
import { texts } from '#ui/language.ts'
import css from './spirit-scene.module.css'

const t = texts({
  one: ['早呀', 'Morning!'],
  two: ['今天降温，多穿点', 'It’s cold, dress warm'],
  three: ['想你做的面了', 'I miss your noodles'],
  four: ['周末来吃', 'Come on Sunday'],
})

/** A chat between two friends, and the virtual pet that grows from it. */
export const SpiritScene = () => (
  <div className={css.scene}>
    {([1, 2, 3, 4] as const).map(place => (
      <p key={place}>{[t.one, t.two, t.three, t.four][place - 1]}</p>
    ))}
    <div className={css.spirit}>
      <Spirit look="bubble" stage="YOUNG" mood="touched" mine theirs />
    </div>
  </div>
)
