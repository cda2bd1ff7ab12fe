import { texts } from './language.ts'
import css from './spinner.module.css'

const t = texts({ loading: ['加载中', 'Loading'] })

export function Spinner({ small }: { small?: boolean }) {
  return <span className={css.spinner} data-small={small || undefined} role="progressbar" aria-label={t.loading} />
}
