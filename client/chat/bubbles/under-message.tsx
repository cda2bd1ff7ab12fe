import { OrderMessageButton } from '#client/after-sales/order-message-button.tsx'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { PinLine } from '#client/chat/pins/pin-line.tsx'
import { SolitaireAction } from '#client/chat/solitaires/solitaire-action.tsx'
import { VoteAction } from '#client/chat/votes/vote-action.tsx'
import { PrizeAction } from '#client/lottery/prize-action.tsx'
import type { Message } from '#im/sdk/types.ts'
import { Quote } from './quote.tsx'
import { SensitiveNotice } from './sensitive-notice.tsx'

/** Everything below the bubble of a message. Each component draws nothing if the message does not concern it. */
export const UnderMessage = ({ message, chat }: { message: Message; chat: ChatActions }) => (
  <>
    <Quote message={message} chat={chat} />
    <SolitaireAction message={message} />
    <VoteAction message={message} />
    <PrizeAction message={message} />
    <OrderMessageButton message={message} />
    <SensitiveNotice message={message} />
    <PinLine message={message} session={chat.session} />
  </>
)
