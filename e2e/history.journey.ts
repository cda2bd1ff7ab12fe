import { expect, test } from './tovrel.ts'

test('a pinned message is shown to both people, and a search result leads to an old message in the chat', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  await anna.screen.getByRole('button', { name: '更多' }).click()
  await anna.screen.getByRole('button', { name: '标题' }).click()
  const title = anna.screen.getByPlaceholder('请输入标题')
  await title.fill('集合')
  // In Safari, the enter key that finishes a word of an input method looks like this. It must not send the message.
  await title.dispatchEvent('keydown', { key: 'Enter', keyCode: 229 })
  await expect(title).toHaveValue('集合')
  await anna.screen.getByPlaceholder('发送给').fill('周六早上八点南门见')
  await anna.screen.getByRole('button', { name: '发送', exact: true }).click()
  await expect(ben.message('周六早上八点南门见')).toBeVisible()
  for (let number = 1; number <= 25; number++) await anna.write(`第${number}句`)

  await ben.message('第25句').click({ button: 'right' })
  await ben.screen.getByRole('menuitem', { name: '标记' }).click()
  await anna.screen.getByText('标记了这条信息，对话内容双方均可见').click()
  await expect(anna.message('第25句')).toBeVisible()
  await anna.screen.getByRole('button', { name: '更多' }).click()
  await anna.screen.getByRole('button', { name: '取消标记' }).click()
  await expect(anna.screen.getByText('暂无收藏')).toBeVisible()
  await expect(ben.screen.getByText('标记了这条信息')).toBeHidden()

  // After a reload, which opens the same pages again, a tap on a search result still scrolls the chat to its message.
  await ben.page.reload()
  await ben.screen.getByRole('button', { name: '设置' }).click()
  await ben.screen.getByRole('button', { name: '查找聊天内容' }).click()
  await ben.screen.getByPlaceholder('搜索聊天内容').fill('南门')
  await ben.screen.getByRole('button', { name: '周六早上八点南门见' }).click()
  await expect(ben.message('周六早上八点南门见')).toBeInViewport()
})
