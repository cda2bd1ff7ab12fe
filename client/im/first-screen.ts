import type { Conversation, Friend, User } from '#common/im/records.ts'
import { firstDrawing } from '#platform/first-drawing.ts'
import { stored } from '#platform/storage.ts'

/** The first chats as they were shown last, and everybody who is named there. */
interface FirstScreen {
  chats: Conversation[]
  friends: Friend[]
  users: User[]
}

const key = (accountId: string) => `first_screen_${accountId}`

export const keepFirstScreen = (accountId: string, screen: FirstScreen) => stored.setJson(key(accountId), screen)

/** Shown until the device has read all chats and friends, which begins when this is drawn. */
export function lastFirstScreen(accountId: string): FirstScreen | undefined {
  const screen = stored.json(key(accountId)) as FirstScreen | undefined
  if (screen?.chats.length) firstDrawing.begin()
  return screen
}
