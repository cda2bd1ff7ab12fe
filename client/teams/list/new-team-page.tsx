import { LogIn, UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { IconTile } from '#ui/icon-tile.tsx'
import { usePage } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { t } from './team-list-texts.ts'

export default observer(function NewTeamPage() {
  const page = usePage<'join' | 'create'>()
  return (
    <Page title={t.menu}>
      <RowGroup>
        <Row
          start={
            <IconTile>
              <LogIn />
            </IconTile>
          }
          title={t.join}
          detail={t.joinDetail}
          onTap={() => page.close('join')}
        />
      </RowGroup>
      <RowGroup>
        <Row
          start={
            <IconTile>
              <UsersRound />
            </IconTile>
          }
          title={t.create}
          detail={t.createDetail}
          onTap={() => page.close('create')}
        />
      </RowGroup>
    </Page>
  )
})
