import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['加入群组', 'Join Team'],
  search: ['搜索', 'Search'],
  searchDetail: ['通过群号搜索加入群组', 'Find a group by its number'],
  placeholder: ['输入群号', 'Group number'],
  hint: ['输入群组号码', 'Type the number of a group'],
  hintDetail: ['即可搜索加入群组', 'to find it and join'],
  row: ['群组搜索', 'Search for a group'],
  look: ['查看', 'View'],
  notFound: ['群组不存在', 'This group does not exist'],

  about: ['群组详情', 'Group'],
  number: [(teamId: string) => `群号: ${teamId}`, teamId => `Team ID: ${teamId}`],
  owner: ['群主', 'Owner'],
  intro: ['群简介', 'About'],
  members: ['群成员', 'Members'],
  people: [(count: number) => `${count}人`, count => `${count}`],
  enter: ['进入群聊', 'Open chat'],
  apply: ['申请加入群组', 'Ask to join'],
  applied: ['申请已发送', 'Application Have Sent'],
  notApplied: ['申请发送失败', 'Application send error'],
})
