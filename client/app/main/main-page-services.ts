import { startSplashes } from '#client/adverts/splash.ts'
import { startClaimingRewards } from '#client/adverts/watch-advert.ts'
import { watchForCalls } from '#client/calls/watch-for-calls.ts'
import { lineOf } from '#client/chat/kinds/kinds.ts'
import { openChatWith, openTeamChat } from '#client/chat/page/pages.ts'
import { alerts } from '#im/notifications/alerts.ts'
import { promptNotificationPermissionOnce } from '#im/notifications/permission-prompt.ts'
import { push } from '#im/notifications/push.ts'
import { session } from '#im/session.ts'
import { type NotificationTarget, onNotificationTap } from '#platform/notifications.ts'

let isStarted = false

/** Starts the services that run until the app is closed. They start once, even if the main page opens again. */
export function startMainPageServices(): void {
  void promptNotificationPermissionOnce()
  if (isStarted) return
  isStarted = true
  alerts.summaryOf = lineOf
  alerts.start()
  push.start()
  watchForCalls()
  startSplashes()
  startClaimingRewards()
  onNotificationTap(handleNotificationTap)
}

function handleNotificationTap({ sessionType, sessionId }: NotificationTarget): void {
  if (!sessionId || !session.accountId) return
  if (sessionType === 'p2p') openChatWith(sessionId)
  else if (sessionType === 'team') openTeamChat(sessionId)
}
