import { TriangleAlert } from 'lucide-react'
import css from './warning-bar.module.css'

/** Under the title bar, for as long as something is wrong. */
export const WarningBar = ({ text }: { text: string }) => (
  <p className={css.bar} role="status">
    <TriangleAlert />
    {text}
  </p>
)
