import { Component, type ReactNode } from 'react'
import { logError } from '#platform/log.ts'
import { texts } from './language.ts'
import { Failed } from './page-states.tsx'

const t = texts({ broken: ['这里出了点问题', 'Something went wrong here'] })

/** A page that fails takes no other one with it. */
export class FailureBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    logError('[Page] ', error)
  }

  override render() {
    return this.state.failed ? <Failed message={t.broken} onRetry={() => location.reload()} /> : this.props.children
  }
}
