import { afterAll, beforeAll, expect, test } from 'vitest'
import type { HelpArticle, HelpItem } from '#common/help.ts'
import type { ListPage } from '#common/pages.ts'
import { agreementsCategory, type SchoolArticle, type SchoolCategory, type SchoolItem } from '#common/security-school.ts'
import type { Language } from '#common/text.ts'
import { startTestServer, type TestAccount, type TestServer } from '#server/testing.ts'

let server: TestServer
let anna: TestAccount
beforeAll(async () => {
  server = await startTestServer()
  anna = await server.account()
})
afterAll(() => server.close())

async function read<Data>(path: string, language: Language = 'zh'): Promise<Data> {
  anna.language = language
  const { data, message } = await anna.get<Data>(`/api/${path}`)
  if (!data) throw new Error(`${path}: ${message}`)
  return data
}

/** Reads all pages of a list, with two items each. */
async function readAll(list: string): Promise<SchoolItem[]> {
  const items: SchoolItem[] = []
  for (let after: string | undefined = ''; after !== undefined; ) {
    const page: ListPage<SchoolItem> = await read(`security-school/${list}size=2${after && `&after=${after}`}`)
    items.push(...page.list)
    after = page.next
  }
  return items
}

test('each article is in its category and in the latest news, newest first; announcements have their own list', async () => {
  const categories = await read<SchoolCategory[]>('security-school/categories')
  expect(categories.map(({ id }) => id)).toContain(agreementsCategory)
  const latest = await readAll('latest-news?')
  const sorted = latest.toSorted((a, b) => b.publishDate.localeCompare(a.publishDate))
  expect(latest.length).toBeGreaterThan(2)
  expect(latest).toEqual(sorted)
  const byCategory = await Promise.all(categories.map(({ id }) => readAll(`articles?categoryId=${id}&`)))
  expect(
    byCategory
      .flat()
      .map(({ id }) => id)
      .toSorted(),
  ).toEqual(latest.map(({ id }) => id).toSorted())
  expect((await readAll('announcements?')).filter(({ categoryName }) => categoryName)).toEqual([])
  expect(await anna.get('/api/security-school/articles/..%2Fen%2Fcode')).toMatchObject({ code: 1000 })
})

test('all articles exist in both languages, and contain no scripts', async () => {
  const articles = [...(await readAll('latest-news?')), ...(await readAll('announcements?'))].map(({ id }) => `security-school/articles/${id}`)
  const help = (await read<HelpItem[]>('common/help-items')).map(({ id }) => `common/help-articles/${id}`)
  for (const path of [...articles, ...help]) {
    for (const language of ['zh', 'en'] as const) {
      const { title, summary, content } = await read<HelpArticle | SchoolArticle>(path, language)
      expect(/\p{Script=Han}/u.test(title + summary + content), path).toBe(language === 'zh')
      expect(content, path).not.toMatch(/<script|\son\w+=|javascript:/i)
    }
  }
})
