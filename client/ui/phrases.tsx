import css from './phrases.module.css'

/** Breaks Chinese text only after commas. Browsers would break it anywhere, even within words. */
export const Phrases = ({ text }: { text: string }) =>
  [...text.matchAll(/[^，、]*[，、]|[^，、]+/g)].map(({ 0: phrase, index }) => (
    <span key={index} className={css.phrase}>
      {phrase}
    </span>
  ))
