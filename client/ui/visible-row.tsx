import type { CustomItemComponentProps } from 'virtua'

/**
 * A row that is visible at once. By default, `VList` hides new rows until it has measured them. This costs a second style
 * calculation, although the browser draws nothing before the rows are measured.
 */
export const VisibleRow = ({ style, ref, children }: CustomItemComponentProps) => (
  <div ref={ref} style={{ ...style, visibility: undefined }}>
    {children}
  </div>
)
