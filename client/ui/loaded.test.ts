import { expect, test, vi } from 'vitest'
import { Loaded } from './loaded.tsx'

const shown = vi.hoisted(() => ({ toasts: [] as string[] }))
vi.mock('./toast.tsx', () => ({ showAppToast: (text: string) => shown.toasts.push(text) }))

/** The test decides when a request succeeds or fails. */
function loadedByHand() {
  const asked: { answer: (value: string) => void; fail: (error: Error) => void }[] = []
  const loaded = new Loaded<string>(() => new Promise((answer, fail) => asked.push({ answer, fail })))
  const latest = () => asked.at(-1) ?? expect.fail('nothing was asked')
  return { loaded, asked, latest }
}
const settled = () => new Promise(resolve => setTimeout(resolve))

test('a failed load can be repeated, and a failed refresh keeps the value', async () => {
  const { loaded, latest } = loadedByHand()
  latest().fail(new Error('网络连不上'))
  await settled()
  expect(loaded.state).toEqual({ at: 'failed', message: '网络连不上' })

  const again = loaded.refresh()
  expect(loaded.state).toEqual({ at: 'loading' })
  latest().answer('good')
  await again
  const refreshed = loaded.refresh()
  latest().fail(new Error('网络连不上'))
  await refreshed
  expect([loaded.value, shown.toasts]).toEqual(['good', ['网络连不上']])
})

test('late responses are ignored, and messages of bugs are not displayed', async () => {
  const { loaded, asked, latest } = loadedByHand()
  const refreshed = loaded.refresh()
  latest().fail(new TypeError('x is undefined'))
  await refreshed
  asked[0]?.answer('old')
  await settled()
  expect(loaded.state).toEqual({ at: 'failed', message: '' })
})
