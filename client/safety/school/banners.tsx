import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { SchoolBanner } from '#common/security-school.ts'
import { Picture } from '#ui/picture.tsx'
import { SwipePages } from '#ui/swipe-pages.tsx'
import css from './banners.module.css'
import { LockedCard, QuietPhone, Shield } from './drawings.tsx'
import { slideTexts as t } from './school-texts.ts'

/** The operator's slides, or three default ones if there are none. */
export const Banners = observer(function Banners({ banners }: { banners: readonly SchoolBanner[] }) {
  return (
    <div className={css.banners}>
      {banners.length > 0 ? (
        <SwipePages dotsOnPages autoplayInterval={4000}>
          {banners.map(({ title, subtitle, imageUrl }) => (
            <Slide key={imageUrl} title={title} subtitle={subtitle} picture={<Picture src={imageUrl} />} />
          ))}
        </SwipePages>
      ) : (
        <SwipePages dotsOnPages>
          <Slide title={t.week} subtitle={t.weekAbout} picture={<Shield />} />
          <Slide title={t.fraud} subtitle={t.fraudAbout} picture={<QuietPhone />} red />
          <Slide title={t.data} subtitle={t.dataAbout} picture={<LockedCard />} />
        </SwipePages>
      )}
    </div>
  )
})

const Slide = ({ title, subtitle, picture, red }: { title: string; subtitle: string; picture: ReactNode; red?: boolean }) => (
  <section className={css.slide} data-red={red || undefined}>
    {picture}
    <h2>{title}</h2>
    <p>{subtitle}</p>
  </section>
)
