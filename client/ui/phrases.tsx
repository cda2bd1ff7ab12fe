import css from './phrases.module.css'

/** Where Chinese needs another line, it begins after a comma: by itself, it would anywhere in a word. */
export const Phrases = ({ text }: { text: string }) =>
  [...text.matchAll(/[^，、]*[，、]|[^，、]+/g)].map(({ 0: phrase, index }) => (
    <span key={index} className={css.phrase}>
      {phrase}
    </span>
  ))
