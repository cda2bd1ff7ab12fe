import { expect, test } from 'vitest'
import { readUpdateOffer } from './update-check.ts'

const urls = { storeUrl: 'https://store', downloadUrl: 'https://package', updateUrl: 'https://page' }

test.each([
  ['the app store', { updateMode: 'STORE', ...urls }, 'https://store'],
  ['the Android package', { updateMode: 'APK', ...urls }, 'https://package'],
  ['the download page if the package has no address', { updateMode: 'APK', ...urls, downloadUrl: '' }, 'https://page'],
  ['the Android package if the server names no way to update', { ...urls, storeUrl: undefined }, 'https://package'],
  ['nothing if the app loads its new build itself', { updateMode: 'APK' }, ''],
])('an update links to %s', (_, update, link) => {
  expect(readUpdateOffer({ hasUpdate: true, ...update })?.link).toBe(link)
})

test('an update is offered with its notes; if there is no update, the app offers none', () => {
  expect(readUpdateOffer({ hasUpdate: true, changelog: '', updateMessage: '更快了', forceUpdate: true })).toMatchObject({
    notes: '更快了',
    forced: true,
  })
  for (const none of [{ hasUpdate: true, updateMode: 'NONE' }, { hasUpdate: false, updateMode: 'APK' }, 'nonsense']) {
    expect(readUpdateOffer(none)).toBeUndefined()
  }
})
