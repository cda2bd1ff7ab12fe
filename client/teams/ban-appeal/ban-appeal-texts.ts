import type { BanAppealReason } from '#common/ban-appeals.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['群解封申诉', 'Appeal a ban'],
  mine: ['我的申诉', 'My appeals'],
  teamId: [(id: string) => `群ID: ${id}`, id => `Group ${id}`],
  banReason: [(reason: string) => `封禁原因：${reason}`, reason => `Banned for: ${reason}`],
  banUntil: [(time: string) => `解封时间：${time}`, time => `Opens again: ${time}`],
  noTeam: ['群组不存在', 'This group does not exist'],

  reason: ['申诉事由', 'Reason'],
  statement: ['申诉说明', 'Your appeal'],
  statementHint: ['请把申诉理由写清楚...', 'Say clearly why the group should be open'],
  note: ['补充说明', 'Further notes'],
  noteHint: ['可补充其他说明信息...', 'Anything else that helps'],
  pictures: ['上传截图', 'Screenshots'],
  optional: [(most: number) => `（可选，最多${most}张）`, most => ` (optional, at most ${most})`],
  submit: ['递交申诉', 'Send the appeal'],
  chooseReason: ['请先选择申诉事由', 'Please choose a reason'],
  writeStatement: ['请填写申诉说明', 'Please explain your appeal'],
  notUploaded: [(why: string) => `图片没传上去：${why}`, why => `A picture could not be sent: ${why}`],
  notSent: ['提交没成功', 'The appeal could not be sent'],
  sent: ['申诉已提交', 'Your appeal was sent'],
  sentDetail: ['您的申诉已提交成功，我们将在1-3个工作日内处理。', 'We will look at it within 1 to 3 working days.'],
  understood: ['明白', 'Got it'],

  none: ['还没有申诉记录', 'No appeals yet'],
  noneHint: ['您的申诉记录将在这里显示', 'What you send will be here'],
  screenshots: [(count: number) => `申诉截图（${count}张）`, count => `Screenshots (${count})`],
  sentAt: [(time: string) => `提交时间：${time}`, time => `Sent: ${time}`],
  handledAt: [(time: string) => `处理时间：${time}`, time => `Decided: ${time}`],
  returned: ['退回原因', 'Why it was returned'],
  withdraw: ['撤销申诉', 'Withdraw the appeal'],
  confirmTitle: ['确认撤销', 'Withdraw it?'],
  confirmText: ['确定要取消这条申诉吗？取消后不可恢复。', 'This cannot be undone.'],
  think: ['再想想', 'Not now'],
  confirmOk: ['确认撤销', 'Withdraw'],
  withdrawn: ['已撤销', 'Withdrawn'],
  notWithdrawn: ['撤销没成功', 'It could not be withdrawn'],
})

export const reasons = {
  spam: texts({ label: ['误判垃圾信息', 'Not spam'], detail: ['群组内容被误判为垃圾信息', 'The group was taken for spam'] }),
  harassment: texts({
    label: ['误判骚扰内容', 'Not harassment'],
    detail: ['群组内容被误判为骚扰', 'Something was taken for harassment'],
  }),
  inappropriate: texts({
    label: ['误判不当内容', 'Nothing improper'],
    detail: ['群组内容被误判为不当内容', 'Something was taken for improper'],
  }),
  false_positive: texts({ label: ['误封', 'Banned by mistake'], detail: ['群组被错误封禁', 'Nothing was wrong with the group'] }),
  other: texts({ label: ['其他原因', 'Something else'], detail: ['其他需要申诉的情况', 'Any other case'] }),
} satisfies Record<BanAppealReason, unknown>
