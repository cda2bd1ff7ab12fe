import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { readSettings } from './settings.ts'

test('an empty setting counts as not set', () => {
  const empty = { PORT: '', MEDIA_PORT: '', DATA_DIR: '', SHARED_DIR: '', DATABASE_URL: '', SMS_URL: '', AI_URL: '', TURN_URL: '' }
  expect(readSettings(empty)).toMatchObject({ port: 3000, mediaPort: 47000, dataDir: resolve('data'), sharedDir: resolve('data') })
  expect(readSettings({ DATA_DIR: '/own', SHARED_DIR: '' }).sharedDir).toBe('/own')
})

test('addresses of proxies may have spaces between them', () => {
  expect(readSettings({ PROXIES: '10.0.0.5, 10.0.1.0/24' }).proxies).toEqual(['10.0.0.5', '10.0.1.0/24'])
})
