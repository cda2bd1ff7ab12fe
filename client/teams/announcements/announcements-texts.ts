import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['群通知', 'Announcements'],
  none: ['还没有群通知', 'No announcements yet'],
  unknown: ['不清楚', 'Unknown'],
  topic: ['主题', 'Topic'],
  text: ['正文', 'Text'],

  more: ['更多', 'More'],
  edit: ['编辑', 'Edit'],
  delete: ['删除', 'Delete'],
  cancel: ['取消', 'Cancel'],
  deleteTitle: ['删公告', 'Delete the announcement'],
  deleteText: ['删掉就找不回来了，确定要删这条群通知吗？', 'It cannot be brought back. Do you want to delete it?'],
  deleted: ['已经删掉了', 'Deleted'],
  notDeleted: ['删除不成功', 'Could not be deleted'],

  newTitle: ['发公告', 'New announcement'],
  changeTitle: ['改公告', 'Change the announcement'],
  publish: ['发布', 'Publish'],
  publishing: ['提交中...', 'Sending...'],
  topicHint: ['公告主题', 'What it is about'],
  textHint: ['写点什么...', 'Write something...'],
  noTopic: ['请填写公告标题', 'Please enter the title'],
  noText: ['请填写公告内容', 'Please enter the text'],
  published: ['发布好了', 'Published'],
  changed: ['修改好了', 'Changed'],
  failed: ['操作没成功', 'That did not work'],
})
