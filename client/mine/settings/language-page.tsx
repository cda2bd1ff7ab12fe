import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { session } from '#im/session.ts'
import { type Language, language } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import css from './settings.module.css'
import { t } from './settings-texts.ts'

const languages: { code: Language; sign: string; name: string; detail: string }[] = [
  { code: 'zh', sign: '中', name: '中文', detail: '简体中文' },
  { code: 'en', sign: 'En', name: 'English', detail: 'English' },
]

export default observer(function LanguagePage() {
  const [chosen, setChosen] = useState(language.current)
  const save = () => {
    language.choose(chosen)
    session.showFirstTab()
  }
  return (
    <Page
      title={t.language}
      actions={
        <button type="button" className={css.save} onClick={save}>
          {t.save}
        </button>
      }
    >
      <RowGroup>
        {languages.map(({ code, sign, name, detail }) => (
          <Row
            key={code}
            start={
              <span className={css.sign} data-language={code}>
                {sign}
              </span>
            }
            title={name}
            detail={detail}
            end={<i className={css.mark} data-chosen={code === chosen || undefined} />}
            arrow={false}
            onTap={() => setChosen(code)}
          />
        ))}
      </RowGroup>
    </Page>
  )
})
