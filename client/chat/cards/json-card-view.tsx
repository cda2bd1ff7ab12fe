import { customContent } from '#client/chat/kinds/custom-content.ts'
import type { ViewProps } from '#client/chat/kinds/kind.ts'
import { Card } from './card.tsx'

export const JsonCardView = ({ message }: ViewProps) => <Card payload={customContent(message)} />
