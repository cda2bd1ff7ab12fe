import { texts } from '#ui/language.ts'

export const t = texts({
  typing: ['正在输入中...', 'Is Typing'],
  online: ['[在线]', '[Online]'],
  offline: ['[离线]', '[Offline]'],
  teamBanned: ['此群违规被封禁', 'This group has been banned'],
  muted: ['当前群主设置为禁言', 'Mute'],
  gone: ['该消息已被撤回或者删除', 'this message have been revoked or deleted'],

  newMessages: [(count: number) => `${count}条新消息`, count => `${count} new message${count === 1 ? '' : 's'}`],
  toNewest: ['回到最新消息', 'Back to the newest message'],
  unreadable: ['[不认识的消息类型]', '[Unknown message type]'],

  close: ['关闭', 'Close'],
  copy: ['复制', 'copy'],
  copied: ['复制成功', 'Copy Success'],
  reply: ['回复', 'reply'],
  remove: ['删除', 'delete'],
  removeThis: ['删除此消息？', 'Delete this message?'],
  select: ['多选', 'multiSelect'],
  cancel: ['取消', 'Cancel'],
  revoke: ['撤回', 'revoke'],
  revokeThis: ['撤回此消息？', 'Revoke this message?'],
  revokeTooLate: ['已超过时间无法撤回', 'Over Time,Revoke failed'],
  revokeFailed: ['撤回失败', 'Revoke failed'],
})
