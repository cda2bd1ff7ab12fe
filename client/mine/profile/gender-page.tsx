import { observer } from 'mobx-react-lite'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { usePage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { ChoiceRow, RowGroup } from '#ui/rows.tsx'
import { t } from './profile-texts.ts'
import { saveProfile } from './save-profile.ts'

export default observer(function GenderPage() {
  const page = usePage()
  const current = people.user(session.accountId)?.gender
  const choose = async (gender: 1 | 2) => {
    if (gender !== current && (await saveProfile({ gender }))) page.close()
  }
  return (
    <Page title={t.gender}>
      <RowGroup>
        <ChoiceRow title={t.male} chosen={current === 1} onTap={() => void choose(1)} />
        <ChoiceRow title={t.female} chosen={current === 2} onTap={() => void choose(2)} />
      </RowGroup>
    </Page>
  )
})
