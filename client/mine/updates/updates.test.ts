import { expect, test } from 'vitest'
import { readUpdateOffer } from './update-check.ts'

const urls = { storeUrl: 'https://store', downloadUrl: 'https://package', updateUrl: 'https://page' }

test.each([
  ['store', { updateMode: 'STORE', ...urls }, 'https://store'],
  ['package', { updateMode: 'APK', ...urls }, 'https://package'],
  ['package without its address', { updateMode: 'APK', ...urls, downloadUrl: '' }, 'https://page'],
  ['no mode told', { ...urls, storeUrl: undefined }, 'https://package'],
  ['the app takes its build by itself', { updateMode: 'APK' }, ''],
])('link: %s', (_, update, link) => {
  expect(readUpdateOffer({ hasUpdate: true, ...update })?.link).toBe(link)
})

test('an update is offered with its notes, and nothing is offered without one', () => {
  expect(readUpdateOffer({ hasUpdate: true, changelog: '', updateMessage: '更快了', forceUpdate: true })).toMatchObject({
    notes: '更快了',
    forced: true,
  })
  for (const none of [{ hasUpdate: true, updateMode: 'NONE' }, { hasUpdate: false, updateMode: 'APK' }, 'nonsense']) {
    expect(readUpdateOffer(none)).toBeUndefined()
  }
})
