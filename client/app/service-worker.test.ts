import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

test.each([
  ['requests thumbnails itself, because Safari would not cache them otherwise', '/files/a.png?thumbnail=52y52', true],
  ['requests the first frames of videos itself, for the same reason', '/files/a.mp4?vframe=1', true],
  ['leaves other files to the browser, so that the server sees what they are for', '/files/a.png', false],
])('the service worker %s', (_, path, isAnswered) => {
  const [listeners, origin] = [new Map<string, (event: unknown) => void>(), 'https://tovrel.test']
  const self = { addEventListener: (name: string, listener: () => void) => listeners.set(name, listener) }
  new Function('self', 'location', 'fetch', readFileSync('client/app/service-worker.js', 'utf8'))(self, { origin }, () => 'response')
  const answers: unknown[] = []
  listeners.get('fetch')?.({ request: { method: 'GET', url: origin + path }, respondWith: (answer: unknown) => answers.push(answer) })
  expect(answers).toEqual(isAnswered ? ['response'] : [])
})
