import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { permissionStatus } from '#platform/permissions.ts'
import { texts } from '#ui/language.ts'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import css from './explained.module.css'

const t = texts({
  microphone: ['麦克风权限使用说明', 'The micro is used for'],
  microphoneUse: ['用户录制， 音频通话等场景', 'Voice records, voice calls, ...'],
})

/** Says what the microphone is for while the browser asks whether the app may have it. */
export async function explained<Result>(permission: 'microphone', ask: () => Promise<Result>): Promise<Result> {
  const willAsk = (await permissionStatus(permission)) === 'askable'
  const answer = ask()
  if (willAsk) void openOverlay('full', <Explanation title={t[permission]} text={t[`${permission}Use`]} until={answer} />)
  return answer
}

const Explanation = observer(function Explanation({ title, text, until }: { title: string; text: string; until: Promise<unknown> }) {
  const page = usePage()
  useEffect(() => {
    const close = () => page.close()
    until.then(close, close)
  }, [page, until])
  return (
    <button type="button" className={css.shade} onClick={() => page.close()}>
      <span className={css.card}>
        <strong>{title}</strong>
        {text}
      </span>
    </button>
  )
})
