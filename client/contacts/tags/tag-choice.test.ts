import { expect, test } from 'vitest'
import { TagChoice } from './tag-choice.ts'

test('tags in another order do not count as a change', () => {
  const choice = new TagChoice(['胶片', '探店'])
  choice.toggle('胶片')
  expect(choice.isChanged).toBe(true)
  choice.toggle('胶片')
  expect([choice.chosen, choice.isChanged]).toEqual([['探店', '胶片'], false])
  choice.toggle('探店')
  choice.toggle('读书')
  expect(choice.isChanged).toBe(true)
})

test('a typed tag counts as a change, so that it is not lost', () => {
  const choice = new TagChoice(['胶片'])
  choice.write(' ')
  expect(choice.isChanged).toBe(false)
  choice.write('骑行')
  expect(choice.isChanged).toBe(true)
})

test('a typed tag is added without spaces around it, and stays in the field if it cannot be added', () => {
  const choice = new TagChoice(['胶片'])
  const add = (own: string) => {
    choice.write(own)
    return [choice.addOwn(), choice.own]
  }
  expect(add('  ')).toEqual(['请填写标签内容', '  '])
  expect(add('喜欢爬山的人啊')).toEqual(['标签最多 6 个字', '喜欢爬山的人啊'])
  expect(add('胶片')).toEqual(['这个标签已经有了', '胶片'])
  expect(add(' 爱爬山的人啊 ')).toEqual([undefined, ''])
  expect(['读书', '电竞', '话剧', '猫狗'].map(tag => choice.toggle(tag))).toEqual([undefined, undefined, undefined, '最多选 5 个标签'])
  expect(add('骑行')).toEqual(['最多选 5 个标签', '骑行'])
  expect(choice.chosen).toEqual(['胶片', '爱爬山的人啊', '读书', '电竞', '话剧'])
})
