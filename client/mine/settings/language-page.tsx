import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { Language } from '#common/text.ts'
import { session } from '#im/session.ts'
import { Button } from '#ui/button.tsx'
import { IconTile } from '#ui/icon-tile.tsx'
import { language } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import { ChoiceRow, RowGroup } from '#ui/rows.tsx'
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
        <Button look="plain" onTap={save}>
          {t.save}
        </Button>
      }
    >
      <RowGroup>
        {languages.map(({ code, sign, name, detail }) => (
          <ChoiceRow
            key={code}
            start={<IconTile>{sign}</IconTile>}
            title={name}
            detail={detail}
            chosen={code === chosen}
            onTap={() => setChosen(code)}
          />
        ))}
      </RowGroup>
    </Page>
  )
})
