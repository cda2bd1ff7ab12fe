import { expect, test } from 'vitest'
import { language } from '#ui/language.ts'
import { teamNoticeText } from './notice-text.ts'

const team = { serverExtension: '' }
const update = (updatedTeamInfo: object) => ({ type: 3, targetIds: [], updatedTeamInfo })
const extension = (values: object) => update({ serverExtension: JSON.stringify(values) })

test.each([
  [{ type: 0, targetIds: ['me', 'ann', 'bob'] }, team, '你 邀请 Ann Li、Bob Li加入群组'],
  [{ type: 0, targetIds: ['ann'] }, { serverExtension: '{"im_ui_kit_group":true}' }, '你邀请Ann Li加入讨论组'],
  [{ type: 0, targetIds: [...'123456789abcdef', 'me'] }, team, '你 邀请 1 Li、2 Li、3 Li、4 Li、5 Li、6 Li、7 Li、8 Li、9 Li、a Li等15人加入群组'],
  [{ type: 1, targetIds: [...'123456789abc', 'me'] }, team, '你、1、2、3、4、5、6、7、8、9等13人已被移出群'],
  [{ type: 1, targetIds: ['me', 'ann'] }, team, '你、Ann已被移出群'],
  [{ type: 2, targetIds: [] }, undefined, '你离开了讨论组'],
  [{ type: 6, targetIds: ['ann'] }, team, '你将群转移给Ann'],
  [{ type: 6, targetIds: ['ann'] }, { serverExtension: 'im_ui_kit_group' }, ''],
  [{ type: 10, targetIds: ['ann'], chatBanned: true }, team, 'Ann被管理员禁言'],
  [update({ name: 'Sea', intro: 'Blue' }), team, '你 更新群名称为"Sea"'],
  [update({ joinMode: 0 }), team, '你关闭了入群审核'],
  [update({ inviteMode: 1 }), team, '你 更新了群权限"邀请他人权限"为"所有人"'],
  [update({ chatBannedMode: 1 }), team, '群禁言已开启'],
  [update({ memberLimit: 500 }), team, '你 将群扩容至 500 人'],
  [
    update({ isTeamEffective: false, chatBannedMode: 2, serverExtension: '{"status":3}', ban: { reason: '广告', until: '' } }),
    team,
    '此群违规被封禁',
  ],
  [update({ isTeamEffective: true, serverExtension: '{}' }), team, '此群已解除封禁'],
  [extension({ lastOption: 'allowAddFriend', allowAddFriend: '0' }), team, '群主或管理员关闭了群加好友'],
  [extension({ lastOption: 'aitPrivilege', aitPrivilege: 'all' }), team, '@所有人权限更新为所有人'],
  [extension({ lastOpt: 'yxAllowAt', yxAllowAt: 'manager' }), team, '@所有人权限更新为群主和管理员'],
  [
    extension({ lastOption: 'allowAddFriend', allowAddFriend: 'yes' }),
    team,
    '扩展字段被更新为{"lastOption":"allowAddFriend","allowAddFriend":"yes"}',
  ],
  [{ type: 401 }, team, '未知通知'],
  [undefined, team, '未知通知'],
])('the chat describes the team notice %j', (attachment, group, sentence) => {
  language.choose('zh')
  const nameOf = (id: string) => ({ ann: 'Ann', bob: 'Bob' })[id] ?? id
  const outsideNameOf = (id: string) => `${nameOf(id)} Li`
  expect(teamNoticeText({ senderId: 'me', attachment }, { self: 'me', team: group, nameOf, outsideNameOf })).toBe(sentence)
})
