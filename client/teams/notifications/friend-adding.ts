import { type Fields, readText } from '#common/lenient.ts'
import { texts } from '#ui/language.ts'

const t = texts({
  on: ['群主或管理员开启了群加好友', 'The owner or an admin enabled group friend adding'],
  off: ['群主或管理员关闭了群加好友', 'The owner or an admin disabled group friend adding'],
})

/** Whether members may add each other as friends now; nothing when a team's new extension changes something else. */
export function friendAddingText({ lastOption, allowAddFriend }: Fields): string | undefined {
  if (lastOption !== 'allowAddFriend') return undefined
  const allowed = readText(allowAddFriend).toLowerCase()
  if (allowed === 'true' || allowed === '1') return t.on
  return allowed === 'false' || allowed === '0' ? t.off : undefined
}
