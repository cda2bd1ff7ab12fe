import type { Text } from './text.ts'

/** Limits for the tags in a profile: how many, and their length in characters. */
export const tagLimits = { most: 5, length: 6 } as const

/** Suggested tags. People can also write their own. */
export const tagGroups: readonly { title: Text; tags: readonly string[] }[] = [
  { title: ['兴趣偏好', 'Interests'], tags: ['胶片', '自驾游', '探店', 'livehouse', '话剧', '电竞', '球类', '读书', '撸铁', '猫狗'] },
  { title: ['职业', 'Work'], tags: ['后端开发', 'UI 设计', '做产品', '用户运营', '在校生', '教师', '医护', '创业中'] },
  { title: ['性格', 'Character'], tags: ['外向', '慢热', '有梗', '沉稳', '乐天派', '文艺范', '偏理性', '偏感性'] },
  { title: ['生活习惯', 'Habits'], tags: ['晨型人', '夜型人', '居家', '爱户外', '极简主义', '讲究'] },
]

export interface UserTags {
  userId: string
  account: string
  tags: string[]
  maxTags: number
}

declare module '#common/backend.ts' {
  interface BackendCalls {
    'GET /api/user/tags'(whose: { account?: string; userId?: string }): UserTags
    /** Replaces all tags. */
    'PUT /api/user/tags'(input: { tags: string[] }): UserTags
  }
}
