import type { ViewProps } from './kind.ts'
import { tipText } from './tip.ts'

export const TipView = ({ message }: ViewProps) => tipText(message)
