import { X } from 'lucide-react'
import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { openWebsite } from '#client/websites/open-website.ts'
import type { Advert } from '#common/adverts.ts'
import { readRecord, readText } from '#common/lenient.ts'
import { ReplyCode } from '#common/reply.ts'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'
import { stored } from '#platform/storage.ts'
import { texts } from '#ui/language.ts'
import { Picture } from '#ui/picture.tsx'
import css from './banner.module.css'

const t = texts({
  advert: ['广告', 'Ad'],
  noPicture: ['广告位', 'Advertisement'],
  close: ['关闭广告', 'Close the ad'],
})

type BannerAdvert = Pick<Advert, 'title' | 'imageUrl' | 'linkUrl'>

/** Storage key of the last advert. It is shown at once, until the server has sent the current one. */
const storageKey = 'circle_feed_ad_cache'

function readStored(): BannerAdvert | undefined {
  const { title, imageUrl, linkUrl } = readRecord(stored.json(storageKey))
  return imageUrl ? { title: readText(title), imageUrl: readText(imageUrl), linkUrl: readText(linkUrl) } : undefined
}

/** The advert between the first two posts. */
export class Banner {
  advert = readStored()
  isClosed = false

  constructor() {
    makeAutoObservable(this, { advert: observableRef })
  }

  /**
   * Loads the advert, and loads it again when the person gets VIP (a paid membership) or changes a setting, since VIPs can turn
   * adverts off. Continues until the returned function is called.
   */
  follow(): () => void {
    const load = () => void this.load()
    const ends = [reaction(() => people.badgesOf(session.accountId).vip, load, { fireImmediately: true }), im.follow({ onSettingsChanged: load })]
    return () => {
      for (const end of ends) end()
    }
  }

  private async load(): Promise<void> {
    const { code, data } = await ask('GET /api/ads', { slot: 'home_banner' })
    if (code !== ReplyCode.ok) return
    const advert = data?.[0]
    if (advert) stored.setJson(storageKey, advert)
    else stored.remove(storageKey)
    runInAction(() => {
      this.advert = advert
    })
  }

  close(): void {
    this.isClosed = true
  }

  /** Called when the person pulls the list down. A closed advert appears again. */
  renew(): void {
    this.isClosed = false
    void this.load()
  }
}

export const BannerCard = observer(function BannerCard({ banner }: { banner: Banner }) {
  const { advert, isClosed } = banner
  if (!advert || isClosed) return null
  const { title, imageUrl, linkUrl } = advert
  const picture = <Picture src={imageUrl} alt={title} fallback={t.noPicture} />
  return (
    <aside className={css.banner}>
      {linkUrl ? (
        <button type="button" className={css.picture} onClick={() => void openWebsite(linkUrl, title)}>
          {picture}
        </button>
      ) : (
        <div className={css.picture}>{picture}</div>
      )}
      <small>{t.advert}</small>
      <button type="button" className={css.close} aria-label={t.close} onClick={() => banner.close()}>
        <X />
      </button>
    </aside>
  )
})
