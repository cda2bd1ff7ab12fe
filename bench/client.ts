import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { MessageType, P2P } from '#common/im/records.ts'
import { storeMessage } from '#server/im/messages.ts'
import type { Server } from '#server/server.ts'
import { Tovrel } from '../e2e/tovrel.ts'
import { createLongTimeUser } from './long-time-user.ts'
import { offline } from './offline.ts'
import { makeCheap, median, newPhone, ownPhone, show } from './phone.ts'

const longChat = 10_000

/** Text of the messages in one chat. Once it appears on the screen, the chat list is drawn. */
const invitation = '下班以后一起去江边走走吧，'
const text = (number: number) => `第${number}条：${invitation.repeat(1 + (number % 5))}`

function write(server: Server, senderId: string, receiverId: string, count: number): Promise<void> {
  return server.app.db.write(async tx => {
    for (let number = 1; number <= count; number++) {
      await storeMessage(tx, { conversationType: P2P, messageType: MessageType.text, senderId, receiverId, text: text(number) })
    }
  })
}

/** Opens the app. `usable`: milliseconds until the chat list is drawn. `kilobytes`: size of the scripts that were loaded until then. */
async function openApp(
  context: BrowserContext,
  url: string,
  prepare = async (_: Page) => {},
): Promise<{ page: Page; usable: number; kilobytes: number }> {
  const page = await context.newPage()
  await prepare(page)
  await page.goto(url, { waitUntil: 'commit' })
  const usable = await page.evaluate(
    text =>
      new Promise<number>(resolve => {
        const look = () => (document.body?.textContent?.includes(text) ? resolve(performance.now()) : requestAnimationFrame(look))
        look()
      }),
    invitation,
  )
  const kilobytes = await page.evaluate(
    before =>
      performance
        .getEntriesByType('resource')
        .filter((entry): entry is PerformanceResourceTiming => 'encodedBodySize' in entry && /\.js$/.test(entry.name) && entry.startTime < before)
        .reduce((sum, entry) => sum + entry.encodedBodySize, 0) / 1024,
    usable,
  )
  return { page, usable, kilobytes }
}

/** Taps the chat with a finger. Returns the milliseconds until its newest message is drawn. */
async function openLongChat(page: Page): Promise<number> {
  const opened = page.evaluate(
    newest =>
      new Promise<number>(resolve => {
        let tapped = 0
        window.addEventListener('pointerup', ({ timeStamp }) => (tapped = timeStamp), { capture: true, once: true })
        const look = () => {
          const top = [...document.querySelectorAll('[data-state="open"]')].at(-1)
          if (tapped && top?.querySelector('textarea') && top.textContent?.includes(newest)) resolve(performance.now() - tapped)
          else requestAnimationFrame(look)
        }
        look()
      }),
    `第${longChat}条`,
  )
  const row = await page.locator('button', { hasText: invitation }).boundingBox()
  if (!row) throw new Error('The chat is not in the list')
  await page.touchscreen.tap(row.x + row.width / 2, row.y + row.height / 2)
  return opened
}

/** Returns the milliseconds from the start of the app until the hidden contacts tab shows the friends. */
function waitForContacts(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const isLetter = ({ textContent }: Element) => /^[A-Z]$/.test(textContent ?? '')
        const look = () => ([...document.querySelectorAll('h2')].some(isLetter) ? resolve(performance.now()) : requestAnimationFrame(look))
        look()
      }),
  )
}

/** Shows the median in milliseconds, and whether it reaches the aim. */
function showWithAim(what: string, times: readonly number[], aim: number): void {
  const time = median([...times])
  show(`${time <= aim ? '✓' : '✗'} ${what}`, `${time.toFixed(0)} ms`)
}

const tovrel = new Tovrel()
const me = await createLongTimeUser(tovrel)
await offline(tovrel, server => write(server, me.friendId, me.id, 1))

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
await tovrel.start()
const firstVisits: number[] = []
const cheapFirstVisits: number[] = []
let kilobytes = 0
for (let visit = 0; visit < 5; visit++) {
  const phone = await newPhone(browser, me)
  const opened = await openApp(phone, tovrel.url)
  firstVisits.push(opened.usable)
  kilobytes = opened.kilobytes
  await phone.close()
  const cheap = await newPhone(browser, me)
  cheapFirstVisits.push((await openApp(cheap, tovrel.url, makeCheap)).usable)
  await cheap.close()
}
show('scripts before the conversation list is usable', `${kilobytes.toFixed(0)} KB`)
show('conversation list usable, first visit', `${median(firstVisits).toFixed(0)} ms`)

const folder = mkdtempSync(join(tmpdir(), 'tovrel-phone-'))
const phone = await ownPhone(folder, me)
const { page } = await openApp(phone, tovrel.url)
await page.waitForTimeout(1000)
await tovrel.kill()
await offline(tovrel, server => write(server, me.friendId, me.id, longChat))
await tovrel.start()
const caughtUp = Date.now()
await page.getByText(`第${longChat}条`).first().waitFor({ timeout: 60_000 })
show(`catching up with ${longChat} messages`, `${Date.now() - caughtUp} ms`)
await page.waitForTimeout(3000)
await page.close()

const warmStarts: number[] = []
const cheapStarts: number[] = []
const openings: number[] = []
const earlyOpenings: number[] = []
const contacts: number[] = []
for (let visit = 0; visit < 20; visit++) {
  const { page, usable } = await openApp(phone, tovrel.url)
  warmStarts.push(usable)
  await page.waitForTimeout(1500)
  openings.push(await openLongChat(page))
  await page.close()
  const cheap = await openApp(phone, tovrel.url, makeCheap)
  cheapStarts.push(cheap.usable)
  earlyOpenings.push(await openLongChat(cheap.page))
  contacts.push(await waitForContacts(cheap.page))
  await cheap.page.close()
}
show('conversation list usable, warm store', `${median(warmStarts).toFixed(0)} ms`)
show('on a cheap phone, first visit and later', `${[cheapFirstVisits, cheapStarts].map(times => median(times).toFixed(0)).join(', ')} ms`)
showWithAim('on a cheap phone, a chat tapped right after the start', earlyOpenings, 500)
showWithAim('on a cheap phone, contacts are there', contacts, 4000)
show(`chat with ${longChat} stored messages open`, `${median(openings).toFixed(0)} ms`)
await phone.close()
rmSync(folder, { recursive: true, force: true })
await browser.close()
await tovrel.end()
