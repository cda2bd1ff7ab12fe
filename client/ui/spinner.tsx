import css from './spinner.module.css'

export function Spinner({ small }: { small?: boolean }) {
  return <span className={css.spinner} data-small={small || undefined} role="progressbar" />
}
