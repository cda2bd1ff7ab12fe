import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { hasWebKit } from '../scripts/programs.mjs'
import { password } from './person.ts'
import { test as base, expect } from './tovrel.ts'
import { timeout, WebKit } from './webkit.ts'

const test = base.extend<{ iphone: WebKit }>({
  iphone: async ({ tovrel }, use, info) => {
    const iphone = await WebKit.open(tovrel.url)
    await use(iphone)
    if (info.status !== info.expectedStatus) writeFileSync(info.outputPath('webkit.png'), await iphone.screenshot())
    await iphone.close()
  },
})
test.skip(!hasWebKit(), 'There is no WebKit on this machine')

test('in WebKit, a text and a picture that are sent offline survive a reload, and arrive once and in order', async ({ person, tovrel, iphone }) => {
  const [anna, ben] = [await person(), await person()]
  await Promise.all([anna.joinTovrel(), ben.joinTovrel()])
  await anna.meet(ben)
  await iphone.tap('Agree')
  await iphone.fill('Enter your account', anna.phone)
  await iphone.fill('Enter your password', password)
  await iphone.tap('checkbox')
  await iphone.tap('Sign in')
  await iphone.tap('Not now')
  await iphone.tap(ben.name)
  // From then on, the app opens without a network.
  await expect.poll(() => iphone.run('return Boolean(navigator.serviceWorker.controller)')).toBe(true)

  tovrel.cut()
  await iphone.fill(`Send to ${ben.name}`, 'No signal here')
  await iphone.tap('Send')
  await iphone.tap('More')
  // Keeps the file picker closed, because WebDriver would cancel it.
  await iphone.run('HTMLInputElement.prototype.click = () => {}')
  await iphone.tap('Album')
  await iphone.fill('file', resolve('client/public/icon-192.png'))
  await iphone.find('Picture')
  await iphone.reload()
  tovrel.mend()
  const picture = ben.screen.getByRole('button', { name: '图片' })
  await expect(ben.message('No signal here').or(picture)).toHaveText(['No signal here', ''], { timeout })
  await expect(picture.locator('img')).toHaveJSProperty('naturalWidth', 192)
})
