import { TriangleAlert } from 'lucide-react'
import css from './warning-bar.module.css'

/** A warning below the title bar, shown as long as a problem lasts. */
export const WarningBar = ({ text }: { text: string }) => (
  <p className={css.bar} role="status">
    <TriangleAlert />
    {text}
  </p>
)
