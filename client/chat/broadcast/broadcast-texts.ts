import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['群发助手', 'Group send'],
  about: ['群发消息将单独发送给每位联系人，最多选择200人', 'Each friend gets the message in a chat of their own. Choose up to 200.'],
  text: ['消息内容', 'Message'],
  placeholder: ['输入要群发的消息内容...', 'Write the message to send...'],
  next: ['下一步', 'Next'],
  noText: ['请输入要群发的消息内容', 'Write the message first'],
  choose: ['选择联系人', 'Choose friends'],
  all: ['全选', 'All'],
  count: [(count: number) => `已选 ${count} 人`, count => `${count} selected`],
  sum: [(count: number) => `已选择 ${count} 位联系人`, count => `Friends selected: ${count}`],
  send: [(count: number) => `发送(${count})`, count => `Send(${count})`],
  full: ['最多选择200位联系人', 'Choose up to 200 friends'],
  noFriends: ['暂无联系人', 'No friends yet'],
  nobody: ['请先选择联系人', 'Choose friends first'],
  takesVip: ['开通VIP会员即可使用群发助手功能', 'With VIP you can send a message to many people at once'],
  sent: [(count: number) => `群发成功，已发送给 ${count} 位联系人`, count => `Sent. Friends reached: ${count}`],
  partlySent: [(sent: number, failed: number) => `发送完成：成功 ${sent}，失败 ${failed}`, (sent, failed) => `Done: ${sent} sent, ${failed} failed`],
})
