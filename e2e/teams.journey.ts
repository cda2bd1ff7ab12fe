import type { Person } from './person.ts'
import { expect, test } from './tovrel.ts'

const tap = (who: Person, name: string | RegExp) => who.screen.getByRole('button', { name }).click()
const back = (who: Person) => tap(who, '返回')

test('all members see at once what the owner changes in a team', async ({ person, tovrel }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await tovrel.admin('real-name', anna.phone, '安娜')
  await tovrel.admin('vip', anna.phone, '30')
  const { userId } = await ben.ask('GET /api/user/account')
  await anna.ask('POST /api/team/create', { name: '球友', memberAccountIds: [userId] })
  for (const who of [anna, ben]) {
    await tap(who, /球友/)
    await tap(who, '设置')
  }
  await expect(ben.screen.getByText('群管理')).toBeHidden()

  await tap(ben, /群规模/)
  await ben.screen.getByRole('radio', { name: '扩至500人' }).click()
  await tap(ben, '去支付')
  await tap(ben, '确认支付 ¥30.00')
  await tap(ben, '确认付款')
  for (const who of [anna, ben]) await expect(who.screen.getByText('2/500 人')).toBeVisible()

  await tap(anna, /群公告/)
  await tap(anna, '发公告')
  await anna.screen.getByLabel('主题').fill('周六七点集合')
  await anna.screen.getByLabel('正文').fill('地铁站 B 口，记得带水')
  await tap(anna, '发布')
  await anna.page.getByText('发布好了').waitFor()
  await back(anna)

  await tap(anna, /群管理/)
  await tap(anna, /管理管理员/)
  await tap(anna, '添加管理员')
  await tap(anna, ben.name)
  await tap(anna, '确认(1)')
  await expect(ben.screen.getByText('群管理')).toBeVisible()
  await back(ben)
  await tap(ben, '周六七点集合')
  await expect(ben.screen.getByText('地铁站 B 口，记得带水')).toBeVisible()
  await back(anna)
  await back(anna)

  await tap(anna, /回收消息/)
  await tap(anna, '确定清空')
  await anna.waitForToast('聊天记录已被清空')
  for (const who of [anna, ben]) await expect(who.screen.getByRole('button', { name: /球友.*聊天记录已被清空/ })).toBeVisible()
})

test('the owner of a team mutes its members, mentions one, removes another, and disbands the team', async ({ person, tovrel }) => {
  const [anna, ben, carl] = [await person(), await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel(), carl.joinTovrel()])
  await tovrel.admin('real-name', anna.phone, '安娜')
  const others = await Promise.all([ben.ask('GET /api/user/account'), carl.ask('GET /api/user/account')])
  await anna.ask('POST /api/team/create', { name: '球友', memberAccountIds: others.map(({ userId }) => userId) })
  for (const who of [anna, ben, carl]) await tap(who, /球友/)
  await tap(anna, '设置')
  const quiet = anna.screen.getByRole('switch', { name: /群禁言/ })
  await quiet.click()
  await expect(ben.screen.getByText('当前群主设置为禁言')).toBeVisible()
  await quiet.click()
  await expect(ben.screen.getByRole('textbox')).toBeVisible()
  await back(anna)

  await back(ben)
  await anna.screen.getByRole('textbox').fill('@')
  await tap(anna, ben.name)
  await tap(anna, '发送')
  await anna.write('谁来？\n'.repeat(60))
  await tap(ben, /有人@我.*谁来/)
  await tap(ben, '有人@我')
  await expect(ben.screen.getByText(`@${ben.name}`)).toBeInViewport()
  // Messages in a team can also be evidence against a member.
  for (const step of [anna.name, '更多', '举报', '聊天证据']) await tap(ben, step)
  await expect(ben.screen.getByText(`@${ben.name}`)).toBeVisible()
  for (let page = 0; page < 3; page++) await back(ben)

  await tap(anna, '设置')
  await tap(anna, /^群成员/)
  await anna.screen.getByRole('searchbox').fill(carl.name)
  await tap(anna, '移除')
  await tap(anna, /^(确定|确认|移除)$/)
  await expect(carl.page.getByText('您已被移除群聊')).toBeVisible()
  await back(anna)
  await tap(anna, '解散群聊')
  await tap(anna, '确认')
  await expect(ben.page.getByText('该群聊已被解散')).toBeVisible()
})
