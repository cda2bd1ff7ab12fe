import { UserRoundPlus } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { FriendApplication } from '#common/im/records.ts'
import { Button } from '#ui/button.tsx'
import { confirm } from '#ui/dialogs.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Page } from '#ui/page.tsx'
import { Empty } from '#ui/page-states.tsx'
import { PagedListView } from '#ui/paged-list.tsx'
import { friendRequests } from './friend-requests.ts'
import { RequestRow } from './request-row.tsx'
import css from './requests-page.module.css'
import { t } from './requests-texts.ts'
import { VerifyListModel } from './verify-list-model.ts'

export default observer(function RequestsPage() {
  const { signal } = usePage()
  const model = usePageModel(() => new VerifyListModel())
  const { applications, entries } = model
  useEffect(() => {
    // What was on the screen has been read, also when the app is put away.
    document.addEventListener('visibilitychange', () => document.hidden && void friendRequests.markRead(), { signal })
    signal.addEventListener('abort', () => void friendRequests.markRead(), { once: true })
  }, [signal])
  const clear = async () => {
    if (await confirm({ title: t.clearQuestion, ok: t.clear, danger: true })) await model.clear()
  }
  return (
    <Page
      title={t.title}
      actions={
        entries.size > 0 && (
          <Button look="plain" onTap={() => void clear()}>
            {t.clear}
          </Button>
        )
      }
    >
      {applications.isEmpty ? (
        <Empty icon={<UserRoundPlus />} text={t.empty}>
          <p className={css.hint}>{t.emptyHint}</p>
        </Empty>
      ) : (
        <div className={css.list}>
          <PagedListView list={applications} empty={t.empty}>
            {(application: FriendApplication) => {
              const entry = entries.get(application)
              return entry && <RequestRow key={`${application.applicantAccountId} ${application.timestamp}`} entry={entry} model={model} />
            }}
          </PagedListView>
        </div>
      )}
    </Page>
  )
})
