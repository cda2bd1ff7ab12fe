import { expect, test } from './tovrel.ts'

test('a person clears all chats for themselves only, and the chats stay in the list', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  await anna.write('到家了吗')
  await expect(ben.message('到家了吗')).toBeVisible()

  await anna.screen.getByRole('button', { name: '返回' }).click()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '系统设置' }).click()
  await anna.screen.getByRole('button', { name: '清除聊天记录' }).click()
  await anna.screen.getByRole('button', { name: '确认清空' }).click()
  await anna.waitForToast('聊天记录已清理')
  await anna.openChatWith(ben)
  await ben.write('刚到')
  await expect(anna.message('刚到')).toBeVisible()
  await expect(anna.message('到家了吗')).toBeHidden()
  await expect(ben.message('到家了吗')).toBeVisible()
})

test('the app reports no success for what could not be sent or loaded', async ({ person }) => {
  const anna = await person()
  await anna.joinTovrel()
  await anna.tab('个人中心').click()
  await anna.screen.getByRole('button', { name: '系统设置' }).click()
  await anna.screen.getByRole('button', { name: '关于Tovrel' }).click()
  const sendLog = async () => {
    await anna.screen.getByRole('button', { name: '报错信息上传' }).click()
    await anna.screen.getByRole('button', { name: '上传', exact: true }).click()
  }
  await anna.page.route(/client-log|check-update/, route => route.abort())
  await sendLog()
  await anna.waitForToast('网络连不上')
  await anna.screen.getByRole('button', { name: '当前版本' }).click()
  await anna.waitForToast('网络连不上')
  await anna.page.unrouteAll()
  await sendLog()
  await anna.waitForToast('日志上传好了')
  await anna.screen.getByRole('button', { name: '当前版本' }).click()
  await anna.waitForToast('当前已是最新版')
})

test('a page that is opened without a network loads once the network is back, even if the browser has not noticed', async ({ person, tovrel }) => {
  const anna = await person()
  await anna.joinTovrel()
  await anna.tab('个人中心').click()
  const { screen } = anna
  const open = screen.getByRole('button', { name: '权限管理' })
  await expect(open).toBeVisible()
  tovrel.cut()
  await screen.getByRole('button', { name: '福利专区' }).click()
  await expect(screen.getByRole('button', { name: '重试' })).toBeVisible()
  tovrel.mend()
  await expect(screen.getByText('经验值任务')).toBeVisible()

  await screen.getByRole('button', { name: '返回' }).click()
  await anna.page.context().setOffline(true)
  await open.click()
  await expect(screen.getByText('当前网络不可用')).toBeVisible()
  await anna.page.context().setOffline(false)
  await expect(screen.getByRole('heading', { name: '权限管理' })).toBeVisible()
})
