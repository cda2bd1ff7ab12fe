import { CircleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { logError } from '#platform/log.ts'
import { Button } from './button.tsx'
import { texts } from './language.ts'
import { Empty, Failed } from './page-states.tsx'

const t = texts({
  broken: ['这里出了点问题', 'Something went wrong here'],
  back: ['返回', 'Back'],
})

interface BoundaryProps {
  children: ReactNode
  /** Stands in the place of what failed. */
  instead?: ReactNode
  /** Leads away from what failed; without it, only starting anew can help. */
  onBack?: () => void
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
    const { children, instead, onBack } = this.props
    if (!this.state.failed) return children
    if (instead) return instead
    if (!onBack) return <Failed message={t.broken} onRetry={() => location.reload()} onlyByHand />
    return (
      <Empty icon={<CircleAlert />} text={t.broken}>
        <Button look="soft" onTap={onBack}>
          {t.back}
        </Button>
      </Empty>
    )
  }
}
