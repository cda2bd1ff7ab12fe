import { tagLimits } from '#common/tags.ts'
import { texts } from '#ui/language.ts'

const { most, length } = tagLimits

export const t = texts({
  title: ['标签管理', 'My tags'],
  save: ['保存', 'Save'],
  saved: ['标签保存好了', 'Tags saved'],
  notSaved: ['保存不成功', 'Could not save'],
  civility: [
    '请文明设置标签，不要使用违规、低俗或侮辱性内容，否则账号会被封禁',
    'Please be civil: accounts with illegal, vulgar or insulting tags are banned',
  ],
  chosen: ['已选中', 'Chosen'],
  none: ['点下面的标签就能加', 'Tap a tag below to add it'],
  own: [`自己写一个 (最多 ${length} 个字)`, `Write your own (up to ${length} characters)`],
  placeholder: ['输入自定义标签...', 'Your own tag...'],
  add: ['添加', 'Add'],
  empty: ['请填写标签内容', 'Please write a tag'],
  tooLong: [`标签最多 ${length} 个字`, `A tag has at most ${length} characters`],
  taken: ['这个标签已经有了', 'You have this tag already'],
  full: [`最多选 ${most} 个标签`, `Choose at most ${most} tags`],
  tips: ['提示', 'Tips'],
  tipLines: [
    `每个标签最多 ${length} 个字\n最多能选 ${most} 个标签\n标签会显示在个人主页\n别人可以通过标签认识你\n也能自己写一个`,
    `A tag has at most ${length} characters\nYou can choose up to ${most} tags\nTags are shown on your page\nOthers get to know you by them\nYou can also write your own`,
  ],
})
