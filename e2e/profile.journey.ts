import sharp from 'sharp'
import { expect, test } from './tovrel.ts'

test('friends see a new name, picture and tags at once; new friends of a VIP get their welcome message', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await tovrel.admin('vip', anna.phone, '30')
  const tap = (name: string | RegExp) => anna.screen.getByRole('button', { name }).first().click()

  await anna.tab('个人中心').click()
  await tap(/个性欢迎语/)
  await anna.screen.getByLabel('写欢迎语').fill('我是安娜，周末爬山吗？')
  await tap('保存')
  await anna.waitForToast('保存好了')
  await ben.meet(anna)
  await expect(ben.message('我是安娜，周末爬山吗？')).toBeVisible()

  await tap('返回')
  await anna.tab('个人中心').click()
  await tap(anna.name)
  await tap(/昵称/)
  await anna.screen.getByLabel('昵称').fill('安娜')
  // A tap beside the sheet, by mistake.
  await anna.page.mouse.click(200, 20)
  await tap('继续编辑')
  await tap('完成修改')
  await expect(ben.screen.getByRole('heading', { name: '安娜' })).toBeVisible()
  const chooser = anna.page.waitForEvent('filechooser')
  await tap(/头像/)
  await tap('选择照片')
  const picture = sharp({ create: { width: 1200, height: 800, channels: 3, background: '#3b82f6' } })
  await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await picture.png().toBuffer() })
  await tap('使用')
  await tap('返回')
  await tap(/添加标签/)
  await tap('慢热')
  await tap('保存')

  await ben.screen.getByRole('button', { name: '安娜' }).click()
  await expect(ben.screen.getByText('慢热')).toBeVisible()
  const face = ben.screen.locator('header img')
  expect(await face.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth / image.naturalHeight))).toBe(1)
})
