import { customContent } from '#client/chat/kinds/custom-content.ts'
import { InWordsView } from '#client/chat/kinds/in-words-view.tsx'
import type { ViewProps } from '#client/chat/kinds/kind.ts'
import { Card } from './card.tsx'

/** In its chat it is certain to come from the service; in a history that somebody has forwarded, anybody could have made it. */
export const JsonCardView = (props: ViewProps) => (props.chat ? <Card payload={customContent(props.message)} /> : <InWordsView {...props} />)
