import { ReplyCode } from '#common/reply.ts'
import { people } from '#im/people/people.ts'
import { session } from '#im/session.ts'
import { ask } from '#net/backend.ts'
import { confirm } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { realNamePage } from './pages.ts'

const t = texts({
  title: ['需要实名认证', 'Your real name is needed'],
  text: [
    '根据相关法规要求，使用私密沟通功能需要先完成实名认证。您的身份信息将严格保密，仅用于身份验证。',
    'By law, private communication takes a verified real name. What you tell us stays secret and is only used to verify it.',
  ],
  later: ['暂不', 'Not now'],
  verify: ['去认证', 'Verify'],
})

/**
 * Called before everything that requires a verified real name, such as creating a team. Lets the person verify their name if
 * they have not yet, and returns whether they may continue.
 */
export async function ensureRealNameVerified(): Promise<boolean> {
  if (people.badgesOf(session.accountId).realNameVerified) return true
  const { code, data } = await ask('GET /api/user/realname/status')
  // Without a response, the person may go on: the server checks the name again anyway.
  if (code !== ReplyCode.ok || data?.status === 'approved') return true
  if (!(await confirm({ title: t.title, text: t.text, ok: t.verify, cancel: t.later }))) return false
  return (await openPage(realNamePage)) === true
}
