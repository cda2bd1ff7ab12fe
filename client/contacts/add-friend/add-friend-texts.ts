import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['添加好友', 'Add friend'],
  search: ['搜索', 'Search'],
  searchDetail: ['通过账号/手机号搜索添加好友', 'By account or phone number'],
  placeholder: ['账号/手机号', 'Account or phone number'],
  hint: ['输入对方的账号或手机号', 'Type an account or a phone number'],
  hintDetail: ['即可搜索添加好友', 'to find somebody and add them'],
  byAccount: ['账号搜索', 'Search by account'],
  byPhone: ['手机号搜索', 'Search by phone number'],
  account: [(account: string) => `账号：${account}`, account => `Account: ${account}`],
  look: ['查看', 'View'],
  nobody: ['未找到相关用户', 'Nobody found'],
})
