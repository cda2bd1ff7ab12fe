import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { MessageType, P2P } from '#common/im/records.ts'
import { openSession } from '#server/core/sessions.ts'
import { storeMessage } from '#server/im/messages.ts'
import { createUser } from '#server/people/users.ts'
import type { Server } from '#server/server.ts'
import { createTeam } from '#server/teams/create-team.ts'
import { Tovrel } from '../e2e/tovrel.ts'
import { makeLived } from './lived.ts'
import { offline } from './offline.ts'
import { makeCheap, median, newPhone, type Owner, ownPhone, scroll, show, showFrames } from './phone.ts'

const manyFriends = 5000
const manyChats = 400
const families = '陈李王张刘杨黄赵周吴徐孙马朱胡林郭何高罗'
const longChat = 10_000

const teamSize = 200
const teamName = '一个大群'

/** Nobody else says it. */
const invitation = '下班以后一起去江边走走吧，'
const text = (number: number) => `第${number}条：${invitation.repeat(1 + (number % 5))}`

function write(server: Server, senderId: string, receiverId: string, count: number): Promise<void> {
  return server.app.db.write(async tx => {
    for (let number = 1; number <= count; number++) {
      await storeMessage(tx, { conversationType: P2P, messageType: MessageType.text, senderId, receiverId, text: text(number) })
    }
  })
}

/** Opens the app anew and answers after how many milliseconds the list could be used. */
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

/** Tapping a conversation until its newest message is drawn. */
function openLongChat(page: Page): Promise<number> {
  return page.evaluate(
    ({ text, newest }) =>
      new Promise<number>(resolve => {
        const row = [...document.querySelectorAll('button')].find(button => button.textContent?.includes(text))
        const started = performance.now()
        const look = () => {
          const pages = [...document.querySelectorAll('[data-state="open"]')]
          const shown = pages.length > 0 && pages.at(-1)?.querySelector('textarea') && pages.at(-1)?.textContent?.includes(newest)
          if (shown) resolve(performance.now() - started)
          else requestAnimationFrame(look)
        }
        row?.click()
        look()
      }),
    { text: invitation, newest: `第${longChat}条` },
  )
}

/** Tapping the tab until the contacts stand under their letters. */
function openContacts(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const tab = [...document.querySelectorAll<HTMLElement>('nav button')].find(button => button.textContent?.includes('联系人'))
        const started = performance.now()
        const look = () =>
          document.querySelector('[data-shown] h2')?.textContent?.length === 1 ? resolve(performance.now() - started) : requestAnimationFrame(look)
        tab?.click()
        look()
      }),
  )
}

/** Tapping the number of members until the first of them fill the screen. */
function openMembers(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const row = [...document.querySelectorAll('button')].find(button => button.textContent?.startsWith('群成员('))
        const started = performance.now()
        const look = () => {
          const rows = [...document.querySelectorAll('[data-state="open"]')].at(-1)?.querySelectorAll('button')
          if ([...(rows ?? [])].filter(button => button.textContent === '移除').length > 9) resolve(performance.now() - started)
          else requestAnimationFrame(look)
        }
        row?.click()
        look()
      }),
  )
}

const tovrel = new Tovrel()
const me = await makeLived(tovrel)
const { popular, busy } = await offline(tovrel, server =>
  server.app.db.write(async tx => {
    const popular = await createUser(tx, { phone: '13700000001', passwordHash: '', name: '人缘很好的人' })
    const friendIds: string[] = []
    for (let number = 0; number < manyFriends; number++) {
      const { id: friendId } = await createUser(tx, {
        phone: String(13500000000 + number),
        passwordHash: '',
        name: `${families[number % families.length]}${number}`,
      })
      const row = { accountId: popular.id, friendId, alias: '', extension: '', createdAt: tx.now, updatedAt: tx.now }
      await tx.insertInto('friends').values(row).execute()
      friendIds.push(friendId)
    }
    const busy = await createUser(tx, { phone: '13700000002', passwordHash: '', name: '总有人找的人' })
    for (const senderId of friendIds.slice(0, manyChats))
      await storeMessage(tx, { conversationType: P2P, messageType: MessageType.text, senderId, receiverId: busy.id, text: text(1) })
    await createTeam(tx, popular.id, teamName, friendIds.slice(0, teamSize - 1))
    const signIn = async ({ id }: { id: string }) => ({ id, ...(await openSession(tx, { accountId: id, deviceId: 'bench', deviceKind: 'web' })) })
    return { popular: await signIn(popular), busy: await signIn(busy) }
  }),
)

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
let frames: number[] = []
for (let visit = 0; visit < 5; visit++) {
  const { page, usable } = await openApp(phone, tovrel.url)
  warmStarts.push(usable)
  await page.waitForTimeout(1500)
  openings.push(await openLongChat(page))
  if (visit === 4) {
    await page.waitForTimeout(1000)
    const scrolled = await scroll(page, -80)
    frames = scrolled.frames
    show('scrolled back', `${scrolled.pixels} px in ${frames.length} frames`)
  }
  await page.close()
  const cheap = await openApp(phone, tovrel.url, makeCheap)
  cheapStarts.push(cheap.usable)
  await cheap.page.close()
}
show('conversation list usable, warm store', `${median(warmStarts).toFixed(0)} ms`)
show('on a cheap phone, first visit and later', `${[cheapFirstVisits, cheapStarts].map(times => median(times).toFixed(0)).join(', ')} ms`)
show(`chat with ${longChat} stored messages open`, `${median(openings).toFixed(0)} ms`)
showFrames('frames over 50 ms while scrolling, longest', frames)
await phone.close()
rmSync(folder, { recursive: true, force: true })

async function openLoaded(owner: Owner): Promise<Page> {
  const page = await (await newPhone(browser, owner)).newPage()
  await page.goto(tovrel.url)
  await page.waitForTimeout(5000)
  return page
}
frames = (await scroll(await openLoaded(busy), 80)).frames
showFrames(`frames over 50 ms while scrolling ${manyChats} chats, longest`, frames)

const contacts = await openLoaded(popular)
show(`contact list of ${manyFriends} people opens`, `${(await openContacts(contacts)).toFixed(0)} ms`)
frames = (await scroll(contacts, 80)).frames
showFrames('frames over 50 ms while scrolling it, longest', frames)

await contacts.getByRole('button', { name: '聊天' }).click()
await contacts.getByRole('button', { name: teamName }).click()
await contacts.getByRole('button', { name: '设置' }).last().click()
await contacts.waitForTimeout(2000)
show(`members of a team of ${teamSize} open`, `${(await openMembers(contacts)).toFixed(0)} ms`)
frames = (await scroll(contacts, 80)).frames
showFrames('frames over 50 ms while scrolling them, longest', frames)
await browser.close()
await tovrel.end()
