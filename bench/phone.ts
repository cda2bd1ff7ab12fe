import { type Browser, type BrowserContext, chromium, type Page } from '@playwright/test'

/** The account that is signed in on a phone. */
export interface Owner {
  id: string
  token: string
  imToken: string
}

const phoneOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  isMobile: true,
  hasTouch: true,
  locale: 'zh-CN',
  permissions: ['notifications'],
}

/** A browser without any data of the app, except that the account is signed in. */
export const newPhone = async (browser: Browser, owner: Owner) => signIn(await browser.newContext(phoneOptions), owner)

/** A browser with its own profile folder. Only then does it cache compiled scripts. */
export const ownPhone = async (folder: string, owner: Owner) =>
  signIn(await chromium.launchPersistentContext(folder, { ...phoneOptions, executablePath: process.env.CHROMIUM }), owner)

async function signIn(context: BrowserContext, owner: Owner): Promise<BrowserContext> {
  // Defines `__name` in the page, because the compiler adds calls of it to the functions that Playwright runs there.
  await context.addInitScript('globalThis.__name = value => value')
  // Makes logging and creating errors cheap. With a debugger attached, as here, the browser reads all scripts again for each
  // logged line and each new error, and React creates errors when it starts.
  await context.addInitScript(() => {
    console.info = () => {}
    globalThis.Error = new Proxy(Error, { apply: (made, _, [message]) => Object.create(made.prototype, { message: { value: message } }) })
  })
  await context.addInitScript(
    stored => {
      for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
    },
    {
      auth_token: owner.token,
      saved_account_id: owner.id,
      saved_im_token: owner.imToken,
      last_account_id: owner.id,
      app_device_uuid: 'bench',
      privacy_agreed: 'true',
    },
  )
  return context
}

/** Slows down the page. `processor`: 6 makes it six times slower. */
async function throttleProcessor(page: Page, processor: number) {
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: processor })
  return session
}

/** Simulates a cheap phone with a slow network. */
export async function makeCheap(page: Page): Promise<void> {
  const session = await throttleProcessor(page, 6)
  const throughput = 1_600_000 / 8
  await session.send('Network.enable')
  await session.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 150,
    downloadThroughput: throughput,
    uploadThroughput: throughput,
  })
}

/** Scrolls the top page by `by` pixels in each frame, on a slowed-down processor. Returns the duration of each frame in milliseconds. */
export async function scroll(page: Page, by: number, seconds = 6): Promise<{ frames: number[]; pixels: number }> {
  const slow = await throttleProcessor(page, 4)
  const scrolled = await page.evaluate(
    ({ by, seconds }) =>
      new Promise<{ frames: number[]; pixels: number }>(resolve => {
        const list = [...document.querySelectorAll<HTMLElement>('[data-state="open"] *')].findLast(
          element =>
            element.scrollHeight > element.clientHeight + 500 &&
            /auto|scroll/.test(getComputedStyle(element).overflowY) &&
            element.checkVisibility({ visibilityProperty: true }),
        )
        if (!list) throw new Error('There is nothing to scroll')
        const frames: number[] = []
        const ends = performance.now() + seconds * 1000
        let last: number | undefined
        let pixels = 0
        const step = (now: number) => {
          if (last !== undefined) frames.push(now - last)
          last = now
          const before = list.scrollTop
          list.scrollTop += by
          pixels += Math.abs(before - list.scrollTop)
          if (now < ends) requestAnimationFrame(step)
          else resolve({ frames, pixels })
        }
        // Skips a frame: searching for the list takes long, and would count as a slow frame.
        requestAnimationFrame(() => requestAnimationFrame(step))
      }),
    { by, seconds },
  )
  await slow.detach()
  return scrolled
}

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
export const show = (what: string, value: string) => console.log(`${what.padEnd(58)}${value}`)
export const showFrames = (what: string, frames: number[]) =>
  show(what, `${frames.filter(frame => frame > 50).length}, ${Math.max(...frames).toFixed(0)} ms`)
