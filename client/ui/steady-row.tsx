import type { CustomItemComponentProps } from 'virtua'

/** Of a `VList` that knows how high its rows are: they need not be hidden until they are measured, which styles each of them twice. */
export const SteadyRow = ({ style, ref, children }: CustomItemComponentProps) => (
  <div ref={ref} style={{ ...style, visibility: undefined }}>
    {children}
  </div>
)
