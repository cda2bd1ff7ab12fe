import { chromium, type Page } from '@playwright/test'
import { Tovrel } from '../e2e/tovrel.ts'
import { createLongTimeUser } from './long-time-user.ts'
import { newPhone, scroll, show, showFrames } from './phone.ts'

const posts = 200

const tovrel = new Tovrel()
const me = await createLongTimeUser(tovrel)
await tovrel.start()
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })

/** Opens the app, and waits until the code of all pages is loaded. */
async function start(): Promise<Page> {
  const phone = await newPhone(browser, me)
  const page = await phone.newPage()
  await page.goto(tovrel.url)
  await page.waitForTimeout(8000)
  return page
}

/** Measures the time from a tap on the button with this `text` until an element matches the selector `behind`. */
async function open(page: Page, what: string, text: string, behind: string): Promise<void> {
  const taken = await page.evaluate(
    ({ text, behind }) =>
      new Promise<number>(resolve => {
        const button = [...document.querySelectorAll('button')].find(button => button.textContent?.includes(text))
        const started = performance.now()
        const look = () => (document.querySelector(behind) ? resolve(performance.now() - started) : requestAnimationFrame(look))
        button?.click()
        look()
      }),
    { text, behind },
  )
  show(`${what} open`, `${taken.toFixed(0)} ms`)
  await page.waitForTimeout(2000)
}

async function measure(page: Page, what: string, by: number): Promise<void> {
  const { frames, pixels } = await scroll(page, by)
  showFrames(`${what}: frames over 50 ms in ${pixels} px, longest`, frames)
}

async function heap(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  return usedSize / 1024 ** 2
}

const inTeam = await start()
await open(inTeam, 'messages of a group', '一起爬山的第1群', '[role="log"] time')
await measure(inTeam, 'messages', -80)
await inTeam.getByRole('button', { name: '设置' }).last().tap()
await inTeam.getByText('群成员(').waitFor()
await open(inTeam, 'members', '群成员(', 'form:has([placeholder="搜索成员"]) + div button')
await measure(inTeam, 'members', 80)
await inTeam.close()

const inTabs = await start()
await measure(inTabs, 'chats', 80)
await open(inTabs, 'contacts', '联系人', '[data-shown] h2')
await measure(inTabs, 'contacts', 80)
await open(inTabs, 'circle', '社区', '[data-shown] article')
const before = await heap(inTabs)
const frames: number[] = []
while ((await inTabs.locator('[data-shown] article').count()) < posts) frames.push(...(await scroll(inTabs, 60, 2)).frames)
showFrames(`circle: frames over 50 ms in ${posts} posts, longest`, frames)
show(`memory that ${posts} posts with pictures take`, `${((await heap(inTabs)) - before).toFixed(1)} MB`)
await browser.close()
await tovrel.end()
