import { Component, type ReactNode } from 'react'
import { logError } from '#platform/log.ts'
import { texts } from '#ui/language.ts'
import css from './message-row.module.css'

const t = texts({ broken: ['这条消息无法显示', 'This message cannot be shown'] })

/** A message that cannot be drawn costs only its own row. */
export class RowGuard extends Component<{ children: ReactNode }, { broken: boolean }> {
  override state = { broken: false }

  static getDerivedStateFromError() {
    return { broken: true }
  }

  override componentDidCatch(error: unknown) {
    logError('[MessageRow]', error)
  }

  override render() {
    return this.state.broken ? <p className={css.middle}>{t.broken}</p> : this.props.children
  }
}
