import type { Reader } from '#server/core/database.ts'

export interface FriendPrivacy {
  accountSearchEnabled: 0 | 1
  phoneSearchEnabled: 0 | 1
  circleAddFriendEnabled: 0 | 1
  forbidAddFriend: 0 | 1
  addFriendMode: 0 | 1
}

export async function privacyOf(_db: Reader, _accountId: string): Promise<FriendPrivacy> {
  return { accountSearchEnabled: 1, phoneSearchEnabled: 1, circleAddFriendEnabled: 1, forbidAddFriend: 0, addFriendMode: 0 }
}
