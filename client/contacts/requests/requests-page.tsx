import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { Button } from '#ui/button.tsx'
import { confirm } from '#ui/dialogs.tsx'
import { LineTabs } from '#ui/line-tabs.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { PullToRefresh } from '#ui/pull-to-refresh.tsx'
import { FriendApplications } from './friend-applications.ts'
import { FriendTab } from './friend-tab.tsx'
import { newRequests } from './new-requests.ts'
import { t } from './requests-texts.ts'
import { TeamActions } from './team-actions.ts'
import { TeamTab } from './team-tab.tsx'

export default observer(function RequestsPage() {
  const { signal } = usePage()
  const friends = usePageModel(() => new FriendApplications())
  const teams = usePageModel(() => new TeamActions())
  // Opens the tab with new requests. If both tabs have some, opens the one for friends.
  const [tab, setTab] = useState<'friends' | 'teams'>(newRequests.friends === 0 && newRequests.teams > 0 ? 'teams' : 'friends')
  useEffect(() => {
    // Marks the requests as read when the person closes the page or leaves the app.
    document.addEventListener('visibilitychange', () => document.hidden && void newRequests.markRead(), { signal })
    signal.addEventListener('abort', () => void newRequests.markRead(), { once: true })
  }, [signal])
  const shown = tab === 'friends' ? friends : teams
  const clear = async () => {
    if (!(await confirm({ text: t.clearQuestion, ok: t.clear, danger: true }))) return
    await shown.clear()
    newRequests.refresh()
  }
  return (
    <Page
      title={t.title}
      actions={
        shown.entries.size > 0 && (
          <Button look="plain" onTap={() => void clear()}>
            {t.clear}
          </Button>
        )
      }
    >
      <PullToRefresh onRefresh={() => (tab === 'friends' ? friends.applications : teams.actions).refresh()} />
      <LineTabs
        tabs={[
          { key: 'friends', label: t.friends, count: newRequests.friends },
          { key: 'teams', label: t.teams, count: newRequests.teams },
        ]}
        current={tab}
        onPick={setTab}
      />
      {tab === 'friends' ? <FriendTab model={friends} /> : <TeamTab model={teams} />}
    </Page>
  )
})
