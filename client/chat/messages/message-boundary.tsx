import { Component, type ReactNode } from 'react'
import { t } from '#client/chat/page/chat-texts.ts'
import { logError } from '#platform/log.ts'
import css from './message-boundary.module.css'

/** A message that cannot be drawn takes no other with it. */
export class MessageBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    logError('[Chat] a message could not be drawn', error)
  }

  override render() {
    return this.state.failed ? <p className={css.unreadable}>{t.unreadable}</p> : this.props.children
  }
}
