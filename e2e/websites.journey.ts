import { expect, test } from './tovrel.ts'

test('a website opens inside the app, and one tap leads back to the chat; others open in a new tab', async ({ person }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  const phone = anna.page.context()
  await phone.route('https://*.example/**', (route, request) =>
    route.fulfill({ contentType: 'text/html', body: `<h1>${new URL(request.url()).pathname}</h1><a href="/next">Next</a>` }),
  )
  await phone.route('**/api/websites/framing**', (route, request) =>
    route.fulfill({ json: { code: 0, data: request.url().endsWith('host=open.example') } }),
  )
  const follow = async (link: string) => {
    await ben.write(link)
    await anna.message(link).click()
    await anna.screen.getByRole('button', { name: '继续访问' }).click()
  }

  await follow('https://open.example/today')
  const website = anna.screen.frameLocator('iframe')
  await expect(website.getByRole('heading')).toHaveText('/today')
  await expect(anna.screen.getByRole('heading', { name: 'open.example' })).toBeVisible()
  await website.getByRole('link').click()
  await expect(website.getByRole('heading')).toHaveText('/next')
  await anna.screen.getByRole('button', { name: '返回' }).click()
  await expect(anna.message('https://open.example/today')).toBeVisible()

  const tab = phone.waitForEvent('page')
  await follow('https://closed.example/today')
  expect(await (await tab).evaluate(() => [location.href, opener])).toEqual(['https://closed.example/today', null])

  // Safari would block a tab that opens after a request, so there every website opens in one at once.
  await anna.page.evaluate(() => Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' }))
  const tabInSafari = phone.waitForEvent('page')
  await follow('https://open.example/later')
  await tabInSafari

  await anna.page.goBack()
  await expect(anna.tab('聊天')).toBeVisible()
})
