import { type ComponentType, useLayoutEffect, useState } from 'react'
import { PageLoading } from './page-states.tsx'

interface Code<Props> {
  View?: ComponentType<Props>
  load(): Promise<{ default: ComponentType<Props> }>
}

/** The code of a component could not be loaded. */
export class NotLoaded extends Error {}

/**
 * Creates a component whose code is loaded when it is first displayed. Replaces React's `lazy`, which can repeat the first
 * render: each time, the page created another model, and the discarded ones kept listening to events.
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
