import { type ComponentType, useLayoutEffect, useState } from 'react'
import { PageLoading } from './page-states.tsx'

interface Code<Props> {
  View?: ComponentType<Props>
  load(): Promise<{ default: ComponentType<Props> }>
}

/** The code of a view did not arrive. */
export class NotLoaded extends Error {}

/**
 * Its code loads when it is first shown. React's own `lazy` then draws it bit by bit, and begins anew whenever something
 * changes meanwhile: a page made its model several times, and those that it had forgotten went on listening.
 */
export function lazyView<Props extends object>(load: Code<Props>['load']): ComponentType<Props> {
  const code: Code<Props> = { load }
  return props => <Loading code={code} props={props} />
}

function Loading<Props extends object>({ code, props }: { code: Code<Props>; props: Props }) {
  const [failure, setFailure] = useState<NotLoaded>()
  const [, setLoaded] = useState(false)
  useLayoutEffect(() => {
    if (code.View) return
    code.load().then(
      module => {
        code.View = module.default
        setLoaded(true)
      },
      error => setFailure(new NotLoaded(String(error))),
    )
  }, [code])
  if (failure) throw failure
  return code.View ? <code.View {...props} /> : <PageLoading />
}
