import { reportLimits } from '#common/reports.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['投诉举报', 'Report'],
  mine: ['我的举报', 'My reports'],
  reason: ['举报事由', 'What is wrong'],
  choose: ['请选择', 'Choose'],
  chooseReason: ['选择举报事由', 'What is wrong?'],
  loading: ['加载中...', 'Loading...'],
  reasonsLoading: ['举报类型加载中，请稍候', 'The reasons are on their way. One moment, please.'],
  noReasons: ['举报类型加载失败，请重试', 'The reasons could not be loaded. Please try again.'],
  evidence: ['下面至少选一项证据', 'Show at least one thing that proves it'],
  messages: ['聊天证据', 'Messages'],
  messageCount: [(count: number) => `${count} 条聊天证据`, count => (count === 1 ? '1 message' : `${count} messages`)],
  screenshots: ['聊天截图作证据', 'Pictures of the chat'],
  album: ['从相册添加证据', 'Pictures from your album'],
  room: [`最多 ${reportLimits.pictures} 张`, `Up to ${reportLimits.pictures}`],
  revoked: ['如果对方已经撤回消息，就选撤回后的聊天界面截图', 'If they have taken messages back, add a picture of the chat as it is now'],
  number: ['被举报账号', 'Who it is about'],
  numberHint: ['请填写要举报的账号ID', 'Their account number'],
  explain: ['补充说明', 'Explain it'],
  explainHint: ['写下举报内容', 'What has happened?'],
  submit: ['确认举报', 'Send the report'],

  needReason: ['请选择举报事由', 'Please choose what is wrong'],
  needWords: ['请填写补充说明', 'Please explain it'],
  needNumber: ['请填写被举报账号', 'Please enter their account number'],
  needEvidence: ['请至少选一项证据', 'Please add something that shows it'],
  notUploaded: [(why: string) => `图片上传没成功：${why}`, why => `A picture could not be sent: ${why}`],
  notSent: ['提交不成功', 'The report could not be sent'],
  sent: ['已收到你的举报', 'We have your report'],
  sentDetail: ['我们会尽快处理你的举报', 'We will look at it soon'],
  done: ['完成', 'Done'],

  none: ['还没有举报记录', 'No reports yet'],
  noneHint: ['你的举报会显示在这里', 'What you report will be here'],
  about: [(name: string, id: string) => `被举报账号：${name}（${id}）`, (name, id) => `${name} (${id})`],
  details: ['举报详情', 'What you wrote'],
  pictures: [(count: number) => `相关图片（${count} 张）`, count => `Pictures (${count})`],
  chat: [(count: number) => `聊天证据（${count} 条消息）`, count => `Messages (${count})`],
  sentAt: [(time: string) => `提交于 ${time}`, time => `Sent: ${time}`],
  decidedAt: [(time: string) => `处理于 ${time}`, time => `Decided: ${time}`],
  result: ['处理结论', 'Decision'],
})

export const statuses = texts({
  pending: ['等处理', 'Waiting'],
  processing: ['正在处理', 'Being looked at'],
  resolved: ['已处理完', 'Decided'],
  rejected: ['已退回', 'Nothing found'],
})
