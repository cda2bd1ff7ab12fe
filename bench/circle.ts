import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import pg from 'pg'
import { pino } from 'pino'
import type { PostDraft } from '#common/circle.ts'
import { openSession } from '#server/core/sessions.ts'
import { createServer, type Server } from '#server/server.ts'
import { Postgres } from '../e2e/postgres.ts'
import { Tovrel } from '../e2e/tovrel.ts'
import { findPostgres } from '../scripts/programs.mjs'
import { fillCircle, manyPosts, storePictures } from './circle-data.ts'
import { offline } from './offline.ts'
import { median, newPhone, type Owner, scroll, show, showFrames } from './phone.ts'

async function fill(server: Server): Promise<Owner> {
  const pictures = await storePictures(server)
  return server.app.db.write(async tx => {
    const reader = { phone: '13700000000', passwordHash: '', name: '我', vipUntil: tx.now + 1e9 }
    const { id } = await fillCircle(tx, { reader, friends: 5000, pictures })
    return { id, ...(await openSession(tx, { accountId: id, deviceId: 'bench', deviceKind: 'web' })) }
  })
}

const most = 10

/** How long the server works on a request. */
async function measureServer(where: string, databaseUrl?: string): Promise<void> {
  const dataDir = mkdtempSync(join(tmpdir(), 'tovrel-circle-'))
  const server = await createServer({ port: 0, dataDir, databaseUrl }, undefined, pino({ level: 'silent' }))
  const { token } = await fill(server)
  if (databaseUrl) {
    // What a running database does by itself.
    const client = new pg.Client(databaseUrl)
    await client.connect()
    await client.query('vacuum analyze')
    await client.end()
  }
  const measure = async (what: string, times: number, path: string, payload?: PostDraft) => {
    const taken: number[] = []
    // The first ones make the server and its database ready.
    for (let time = -10; time < times; time++) {
      const began = performance.now()
      const headers = { authorization: `Bearer ${token}` }
      const answer = await server.http.inject({ method: payload ? 'POST' : 'GET', url: `/api/circle/${path}`, headers, payload })
      if (time >= 0) taken.push(performance.now() - began)
      if (answer.json().code !== 0) throw new Error(answer.body)
    }
    const [half = 0, nearlyAll = 0] = [0.5, 0.95].map(share => taken.toSorted((a, b) => a - b)[Math.floor(times * share)])
    show(`${nearlyAll < most ? '✓' : '✗'} ${what}${where}, p50 and p95`, `${half.toFixed(1)}, ${nearlyAll.toFixed(1)} ms`)
  }
  await measure(`${manyPosts} posts: recommended`, 200, 'feed/square')
  await measure('of many friends who say little', 200, 'feed/friends')
  await measure('of a topic', 200, 'feed/topic/photo')
  await measure('of one person', 200, 'feed/account/100005008')
  const draft = { content: '今天的晚霞', mediaList: [], mentionAccounts: [], topicId: 'photo' }
  await measure('publishing', 40, 'posts', { ...draft, visibility: 'SQUARE', commentPerm: 'ALL', forbidDownload: 0, forbidShare: 0 })
  await server.close()
  rmSync(dataDir, { recursive: true })
}

async function measureApp(): Promise<void> {
  const tovrel = new Tovrel()
  const me = await offline(tovrel, fill)
  await tovrel.start()
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM })
  const openings: number[] = []
  for (let visit = 0; visit < 5; visit++) {
    const phone = await newPhone(browser, me)
    const page = await phone.newPage()
    await page.goto(tovrel.url)
    await page.getByRole('navigation').waitFor()
    await page.waitForTimeout(3000)
    openings.push(
      await page.evaluate(
        () =>
          new Promise<number>(resolve => {
            const tab = [...document.querySelectorAll<HTMLElement>('nav button')].find(button => button.textContent?.includes('社区'))
            const started = performance.now()
            const look = () => (document.querySelector('[data-shown] article') ? resolve(performance.now() - started) : requestAnimationFrame(look))
            tab?.click()
            look()
          }),
      ),
    )
    if (visit === 4) {
      const session = await phone.newCDPSession(page)
      const heap = async () => {
        await session.send('HeapProfiler.collectGarbage')
        return (await session.send('Runtime.getHeapUsage')).usedSize / 1024 ** 2
      }
      const before = await heap()
      const frames: number[] = []
      while ((await page.locator('[data-shown] article').count()) < 200) frames.push(...(await scroll(page, 60, 2)).frames)
      showFrames('frames over 50 ms while scrolling through 200 posts, longest', frames)
      show('memory that 200 posts with pictures take', `${((await heap()) - before).toFixed(1)} MB`)
    }
    await phone.close()
  }
  show('circle opens', `${median(openings).toFixed(0)} ms`)
  await browser.close()
  await tovrel.end()
}

await measureApp()
await measureServer('')
if (findPostgres()) {
  const postgres = await Postgres.start()
  await measureServer(', PostgreSQL', postgres.url('postgres'))
  await postgres.end()
}
process.exit()
