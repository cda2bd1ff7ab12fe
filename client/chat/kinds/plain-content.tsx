import type { Message } from '#im/sdk/types.ts'
import { FailureBoundary } from '#ui/failure-boundary.tsx'
import type { Kind } from './kind.ts'
import css from './kinds.module.css'
import { kindOf, kinds } from './kinds.ts'
import { views } from './views.ts'

/** What a message says, without a bubble, for lists of single messages: the beginning of a long text. */
export function PlainContent({ message }: { message: Message }) {
  const name = kindOf(message)
  const View = views[name]
  const { frame }: Kind = kinds[name]
  return (
    <FailureBoundary instead={null}>
      <div className={css.plain} data-kind={name} data-text={(frame !== 'none' && name !== 'audio') || undefined}>
        {View && <View message={message} />}
      </div>
    </FailureBoundary>
  )
}
