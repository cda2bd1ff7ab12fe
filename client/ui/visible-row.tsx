import type { CustomItemComponentProps } from 'virtua'

/**
 * A row for `VList`, which by default hides new rows until they are measured. That costs a second style calculation, and is
 * unnecessary: they are measured before the frame is drawn.
 */
export const VisibleRow = ({ style, ref, children }: CustomItemComponentProps) => (
  <div ref={ref} style={{ ...style, visibility: undefined }}>
    {children}
  </div>
)
