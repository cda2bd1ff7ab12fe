import { expect, test, vi } from 'vitest'
import type { Advert } from '#common/adverts.ts'
import { im } from '#im/sdk/im.ts'
import type { fakeIm } from '#im/sdk/testing.ts'
import { ask } from '#net/backend.ts'
import { Banner } from './banner.tsx'

vi.mock('#im/sdk/im.ts', async () => ({ im: (await import('#im/sdk/testing.ts')).fakeIm() }))
vi.mock('#net/backend.ts', async original => ({ ...(await original<object>()), ask: vi.fn() }))

test('a VIP who turns adverts off or on sees the banner disappear or return', async () => {
  const comes = (...adverts: Partial<Advert>[]) => {
    vi.mocked(ask).mockResolvedValue({ code: 0, data: adverts as Advert[] })
    ;(im as ReturnType<typeof fakeIm>).tell('onSettingsChanged', {})
  }
  comes()
  const banner = new Banner()
  const end = banner.follow()
  comes({ title: '周末' })
  await vi.waitFor(() => expect(banner.advert).toEqual({ title: '周末' }))
  comes()
  await vi.waitFor(() => expect(banner.advert).toBeUndefined())
  end()
})
