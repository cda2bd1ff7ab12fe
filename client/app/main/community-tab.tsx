import { observer } from 'mobx-react-lite'
import { texts } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import css from './community-tab.module.css'

const t = texts({
  title: ['社区', 'Community'],
  soon: ['社区即将开放', 'The community opens soon'],
  about: ['很快就能在这里分享生活、参与话题、认识新朋友。', 'Soon you can share moments here, join topics and meet new people.'],
})

export const CommunityTab = observer(function CommunityTab() {
  return (
    <Page title={t.title} back={false} tinted fixed>
      <div className={css.soon}>
        <div className={css.cards} aria-hidden="true">
          <i />
          <i />
          <i />
        </div>
        <h2>{t.soon}</h2>
        <p>{t.about}</p>
      </div>
    </Page>
  )
})
