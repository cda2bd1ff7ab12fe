import { Component, type ReactNode } from 'react'
import { logError } from '#platform/log.ts'
import { texts } from './language.ts'
import { Failed } from './page-states.tsx'

const t = texts({ broken: ['这里出了点问题', 'Something went wrong here'] })

interface BoundaryProps {
  children: ReactNode
  /** Stands in the place of what failed. */
  instead?: ReactNode
}

/** What fails takes nothing around it with it. */
export class FailureBoundary extends Component<BoundaryProps, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown) {
    logError('[Page] ', error)
  }

  override render() {
    const { children, instead = <Failed message={t.broken} onRetry={() => location.reload()} /> } = this.props
    return this.state.failed ? instead : children
  }
}
