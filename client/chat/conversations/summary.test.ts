import { expect, test } from 'vitest'
import type { Attachment, MessageType } from '#common/im/records.ts'
import { language } from '#ui/language.ts'
import { lastMessageSummary } from './summary.ts'

const update = (extension: object) => ({ type: 3, targetIds: [], updatedTeamInfo: { serverExtension: JSON.stringify(extension) } })

test.each([
  [{ messageType: 5, attachment: update({ lastOption: 'allowAddFriend', allowAddFriend: '1' }) }, '群主或管理员开启了群加好友'],
  [{ messageType: 5, attachment: update({ lastOption: 'allowAddFriend', allowAddFriend: false }) }, '群主或管理员关闭了群加好友'],
  [{ messageType: 5, attachment: update({ lastOption: 'allowAddFriend', allowAddFriend: 'yes' }) }, '[通知消息]'],
  [{ messageType: 5, attachment: update({ lastOption: 'aitPrivilege', allowAddFriend: true }) }, '[通知消息]'],
  [{ messageType: 1, revokeAccountId: 'anna' }, '此消息已撤回'],
  [{ messageType: 0, text: '晚上见' }, '晚上见'],
])('%j reads %s', (message, line) => {
  language.choose('zh')
  const { messageType, attachment, ...rest } = { text: '', attachment: undefined, ...message }
  expect(lastMessageSummary({ ...rest, messageType: messageType as MessageType, attachment: attachment as Attachment | undefined })).toBe(line)
})
