import type { Conversation, Friend, User } from '#common/im/records.ts'
import { firstPaint } from '#platform/idle.ts'
import { stored } from '#platform/storage.ts'
import { session } from './session.ts'

/** The top of the chat list, and the people in it. Saved on the device, so that the next start shows it at once. */
interface FirstScreen {
  chats: Conversation[]
  friends: Friend[]
  users: User[]
}

const key = (accountId: string) => `first_screen_${accountId}` as const

export const saveFirstScreen = (accountId: string, screen: FirstScreen) => stored.setJson(key(accountId), screen)

/** True if this device has shown the account's chats before. */
export const hasFirstScreen = (accountId: string): boolean => stored.text(key(accountId)) !== undefined

/** Shown at the start, until all chats and friends are read from the local database. */
let saved: FirstScreen | undefined
export const savedFirstScreen = (): FirstScreen | undefined => saved

session.onStart(accountId => {
  saved = stored.json(key(accountId)) as FirstScreen | undefined
  if (saved?.chats.length) firstPaint.begin()
})
session.onReset(() => {
  saved = undefined
})
