import { Search, SearchX } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { openTeamChat } from '#client/chat/page/pages.ts'
import { userPage } from '#client/contacts/user-page/pages.ts'
import type { Team } from '#common/im/records.ts'
import { people } from '#im/people/people.ts'
import { PersonRow } from '#im/people/person-row.tsx'
import { Avatar } from '#ui/avatar.tsx'
import { openPage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { SearchField } from '#ui/search-field.tsx'
import { FindModel } from './find-model.ts'
import { t } from './find-texts.ts'

export default observer(function FindPage() {
  const model = usePageModel(() => new FindModel())
  const { keyword, friends, discussions, advancedTeams } = model
  const hasFound = friends.length + discussions.length + advancedTeams.length > 0
  return (
    <Page title={t.title}>
      <SearchField value={model.text} onChange={text => model.type(text)} placeholder={t.placeholder} />
      {friends.length > 0 && (
        <RowGroup title={t.friends}>
          {friends.map(accountId => (
            <FriendRow key={accountId} accountId={accountId} />
          ))}
        </RowGroup>
      )}
      <Teams title={t.discussions} teams={discussions} />
      <Teams title={t.teams} teams={advancedTeams} />
      {!hasFound && <Empty icon={keyword ? <SearchX /> : <Search />} text={keyword ? t.nobody : t.hint} />}
    </Page>
  )
})

const FriendRow = observer(function FriendRow({ accountId }: { accountId: string }) {
  const detail = people.aliasOf(accountId) ? undefined : t.account(people.numberOf(accountId))
  return <PersonRow accountId={accountId} detail={detail} onTap={() => void openPage(userPage, { accountId })} />
})

function Teams({ title, teams }: { title: string; teams: readonly Team[] }) {
  if (teams.length === 0) return null
  return (
    <RowGroup title={title}>
      {teams.map(({ teamId, name, avatar }) => (
        <Row
          key={teamId}
          start={<Avatar name={name} src={avatar} seed={teamId} size={42} />}
          title={name}
          arrow={false}
          onTap={() => openTeamChat(teamId)}
        />
      ))}
    </RowGroup>
  )
}
