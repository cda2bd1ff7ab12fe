import type { CustomItemComponentProps } from 'virtua'

/** Of a `VList`. It measures and places new rows before the frame is drawn: they need not be hidden until then, which styles each of them twice. */
export const SteadyRow = ({ style, ref, children }: CustomItemComponentProps) => (
  <div ref={ref} style={{ ...style, visibility: undefined }}>
    {children}
  </div>
)
