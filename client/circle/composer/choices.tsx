import { observer } from 'mobx-react-lite'
import { fetchTopics, TopicCover } from '#client/circle/topics/topic-list.tsx'
import { TeamAvatar } from '#client/teams/ban-appeal/team-avatar.tsx'
import type { CircleTopic } from '#common/circle.ts'
import { succeeded } from '#common/im/codes.ts'
import type { Team } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import { im } from '#im/sdk/im.ts'
import { texts } from '#ui/language.ts'
import { LoadedView, useLoaded } from '#ui/loaded.tsx'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { Empty } from '#ui/page-states.tsx'
import { ChoiceRow } from '#ui/rows.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'

const t = texts({
  topic: ['选话题', 'Topic'],
  posts: [(count: number) => `${count} 条内容`, count => `Posts: ${count}`],
  noTopics: ['暂时没有可选话题', 'There are no topics at the moment'],
  team: ['选群聊', 'Choose a group'],
  people: [(count: number) => `${count} 人`, count => `${count} people`],
  noTeams: ['暂时没有可关联的群聊', 'You are in no group'],
  teamsFailed: ['群聊列表加载失败', 'Your groups could not be loaded'],
})

interface Chosen {
  id: string
  name: string
}

export const chooseTopic = (chosen?: string): Promise<Chosen | undefined> => openOverlay('sheet', <TopicSheet chosen={chosen} />)
export const chooseTeam = (chosen?: string): Promise<Chosen | undefined> => openOverlay('sheet', <TeamSheet chosen={chosen} />)

const TopicSheet = observer(function TopicSheet({ chosen }: { chosen?: string }) {
  const sheet = usePage<Chosen>()
  const topics = useLoaded(fetchTopics)
  const row = (topic: CircleTopic) => (
    <ChoiceRow
      key={topic.id}
      start={<TopicCover topic={topic} />}
      title={topic.name}
      detail={topic.description || t.posts(topic.postCount)}
      chosen={topic.id === chosen}
      onTap={() => sheet.close({ id: topic.id, name: topic.name })}
    />
  )
  return (
    <SheetFrame title={t.topic} fixed>
      <LoadedView of={topics}>
        {list => (list.length > 0 ? <div style={{ overflowY: 'auto' }}>{list.map(row)}</div> : <Empty text={t.noTopics} />)}
      </LoadedView>
    </SheetFrame>
  )
})

async function fetchTeams(): Promise<Team[]> {
  const result = await im.call('getJoinedTeamList')
  if (!succeeded(result.code) || !result.data) throw new Error(failureText(result, t.teamsFailed))
  return result.data.filter(team => team.isValidTeam).sort((a, b) => a.name.localeCompare(b.name))
}

const TeamSheet = observer(function TeamSheet({ chosen }: { chosen?: string }) {
  const sheet = usePage<Chosen>()
  const teams = useLoaded(fetchTeams)
  const row = ({ teamId, name, avatar, memberCount }: Team) => (
    <ChoiceRow
      key={teamId}
      start={<TeamAvatar teamId={teamId} name={name} src={avatar} size={44} isBanned={false} />}
      title={name}
      detail={t.people(memberCount)}
      chosen={teamId === chosen}
      onTap={() => sheet.close({ id: teamId, name })}
    />
  )
  return (
    <SheetFrame title={t.team} fixed>
      <LoadedView of={teams}>
        {list => (list.length > 0 ? <div style={{ overflowY: 'auto' }}>{list.map(row)}</div> : <Empty text={t.noTeams} />)}
      </LoadedView>
    </SheetFrame>
  )
})
