import { BellRing, EyeOff, MessageSquareDot, Vibrate, Volume2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { useSettings } from '#client/mine/settings/use-settings.ts'
import type { DndConfig } from '#common/im/records.ts'
import { attempt } from '#im/attempt.ts'
import { failureText } from '#im/failure-text.ts'
import { alertStyle, alerts } from '#im/notifications/alerts.ts'
import { askForPermission } from '#im/notifications/permission-prompt.ts'
import { im } from '#im/sdk/im.ts'
import { notificationPermission } from '#platform/notifications.ts'
import { texts } from '#ui/language.ts'
import { LoadedView } from '#ui/loaded.tsx'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup, SwitchRow } from '#ui/rows.tsx'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  title: ['消息提醒', 'Notify'],
  permission: ['通知权限', 'Permission'],
  allow: ['前往开启通知权限', 'Allow notifications'],
  allowAbout: ['跳转系统设置，开启消息推送通知', 'To hear of new messages'],
  allowed: ['已开启', 'Allowed'],
  messages: ['通知设置', 'Notifications'],
  alerts: ['新消息提醒', 'New message alerts'],
  style: ['提醒方式', 'Alert style'],
  sound: ['声音提醒', 'Sound'],
  vibration: ['震动提醒', 'Vibration'],
  push: ['推送通知', 'Push notifications'],
  hide: ['通知栏隐藏消息内容', 'Hide message text in notifications'],
  saved: ['设置已生效', 'Saved'],
  notSaved: ['设置未生效', "Couldn't save that"],
})

export default observer(function NotificationsPage() {
  const dnd = useSettings(async () => {
    const answer = await alerts.loadDnd()
    if (!answer.data) throw new Error(failureText(answer))
    return answer.data
  })
  const change = async (config: Partial<DndConfig>) => {
    if (
      !(await attempt(
        () => im.call('setDndConfig', config),
        () => t.notSaved,
      ))
    )
      return
    showAppToast(t.saved)
    await dnd.refresh()
  }
  return (
    <Page title={t.title}>
      <Permission />
      <LoadedView of={dnd}>
        {({ dndOn, showDetail }) => (
          <>
            <RowGroup title={t.messages}>
              <SwitchRow
                start={<MessageSquareDot />}
                title={t.alerts}
                on={!dndOn}
                // Turning alerts off sets do-not-disturb for the whole day.
                onChange={on => change({ dndOn: !on, fromH: 0, fromM: 0, toH: 23, toM: 59 })}
              />
            </RowGroup>
            <RowGroup title={t.style}>
              <StyleSwitch way="ring" icon={<Volume2 />} title={t.sound} />
              <StyleSwitch way="vibrate" icon={<Vibrate />} title={t.vibration} />
            </RowGroup>
            <RowGroup title={t.push}>
              <SwitchRow start={<EyeOff />} title={t.hide} on={!showDetail} onChange={on => change({ showDetail: !on })} />
            </RowGroup>
          </>
        )}
      </LoadedView>
    </Page>
  )
})

/** Turns the sound or the vibration on or off, for this device only. */
function StyleSwitch({ way, icon, title }: { way: 'ring' | 'vibrate'; icon: ReactNode; title: string }) {
  const [on, setOn] = useState(() => alertStyle.isOn(way))
  const change = (on: boolean) => {
    alertStyle.set(way, on)
    setOn(on)
  }
  return <SwitchRow start={icon} title={title} on={on} onChange={change} />
}

const Permission = observer(function Permission() {
  const [permission, setPermission] = useState(notificationPermission)
  if (permission === 'unsupported') return null
  const isAllowed = permission === 'granted'
  const allow = async () => {
    await askForPermission()
    setPermission(notificationPermission())
  }
  return (
    <RowGroup title={t.permission}>
      <Row
        start={<BellRing />}
        title={t.allow}
        detail={t.allowAbout}
        end={isAllowed && t.allowed}
        onTap={isAllowed ? undefined : () => void allow()}
      />
    </RowGroup>
  )
})
