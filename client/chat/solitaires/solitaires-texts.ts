import { texts } from '#ui/language.ts'

export const t = texts({
  join: ['参与', 'Join'],
  joined: ['已参与', 'Joined'],
  over: ['接龙已结束', 'List closed'],
  notJoined: ['参与失败', 'You could not join'],

  newTitle: ['发起新接龙', 'New list'],
  topic: ['接龙标题', 'Title'],
  topicHint: ['比如：周末聚餐报名', 'Such as: dinner on Saturday'],
  preview: ['预览效果', 'Preview'],
  inGroup: ['群里接龙', 'A list to join'],
  empty: ['未填写', 'No title'],
  myself: ['我自己', 'Myself'],
  people: [(count: number) => `共 ${count} 人参加`, count => `${count} on the list`],
  joinMe: ['我参与', 'Join'],
  note: [
    '发起后该消息会发送到本群，群成员点「参与」即可加入，无需填写任何内容。',
    'The list appears in this group. Members join it with one tap and fill in nothing.',
  ],
  started: ['接龙已发起', 'The list has begun'],
  notStarted: ['发起没成功', 'The list could not begin'],
})
