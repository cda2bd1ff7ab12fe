import sharp from 'sharp'
import { expect, test } from './tovrel.ts'

const photo = async (background: string) => ({
  name: `${background}.jpg`,
  mimeType: 'image/jpeg',
  buffer: await sharp({ create: { width: 640, height: 480, channels: 3, background } })
    .jpeg()
    .toBuffer(),
})

test('the draft of a post survives a closed app and a lost network, and the post reaches the friend whom it mentions', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.befriend(ben)
  const button = (name: string) => anna.screen.getByRole('button', { name, exact: true })
  const compose = async () => {
    await anna.tab('社区').click()
    await button('发表动态').click()
  }
  await compose()
  await button('添加图片或视频').click()
  const chooser = anna.page.waitForEvent('filechooser')
  await anna.screen.getByRole('button', { name: '选择照片' }).click()
  await (await chooser).setFiles([await photo('red'), await photo('blue')])
  await expect(button('图片 2')).toBeVisible()
  await anna.screen.getByRole('textbox').fill('山顶的风很好听')
  await button('关闭').click()
  await anna.page.reload()

  await compose()
  await expect(anna.screen.getByRole('textbox')).toHaveValue('山顶的风很好听')
  await expect(button('图片 2')).toBeVisible()
  await anna.screen.getByRole('button', { name: '好友' }).click()
  await anna.screen.getByRole('searchbox').fill('没有这个人')
  await expect(anna.screen.getByText('还没有好友，输入账号后点搜索')).toBeVisible()
  await anna.screen.getByRole('searchbox').fill(ben.phone)
  await button('找一下').click()
  await button('完成').click()
  await button('发表').click()
  tovrel.cut()
  await button('确认发表').click()
  await expect(button('发表中')).toBeVisible()
  tovrel.mend()
  await button('拒绝').click()
  await anna.waitForToast('已发表，同步转发到 1 个会话')
  expect(await anna.ask('GET /api/user/privacy-settings')).toMatchObject({ circleAddFriendEnabled: 0 })

  await ben.openChatWith(anna)
  const card = ben.screen.getByRole('button', { name: '点击查看动态' })
  await card.click()
  await expect(ben.screen.getByRole('button', { name: /^图片/ })).toHaveCount(2)
  await ben.screen.getByRole('button', { name: '返回' }).click()
  const post = anna.screen.locator('article', { hasText: '山顶的风很好听' })
  await post.getByRole('button', { name: '更多' }).click()
  await button('删除').click()
  await anna.screen.getByText('删除后无法恢复').waitFor()
  await button('删除').click()
  await expect(post).toHaveCount(0)
  await expect(ben.screen.getByRole('button', { name: '这条动态已被删除' })).toBeDisabled()
})
