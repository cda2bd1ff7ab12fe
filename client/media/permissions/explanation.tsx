import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { type Permission, permissionStatus } from '#platform/permissions.ts'
import { texts } from '#ui/language.ts'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import css from './explanation.module.css'

const t = texts({
  voice: ['麦克风权限使用说明', 'The micro is used for'],
  voiceUse: ['用户录制， 音频通话等场景', 'Voice records, voice calls, ...'],
  call: ['申请麦克风权限', 'apply for microphone permission'],
  callUse: ['需要访问您的麦克风权限，开启后用于语音通话、视频通话等功能。', 'need to access microphone permission'],
  videoCall: ['申请麦克风、摄像头权限', 'apply for microphone and camera permissions'],
  videoCallUse: ['需要访问您的麦克风和摄像头权限，开启后用于语音通话、视频通话等功能。', 'need to access microphone and camera permissions'],
})

const requiredPermissions = {
  voice: ['microphone'],
  call: ['microphone'],
  videoCall: ['microphone', 'camera'],
} as const satisfies Record<string, readonly Permission[]>

/** Explains what a permission is for, while the browser asks for it. `ask` is the request that makes the browser ask. */
export async function withExplanation<Result>(purpose: keyof typeof requiredPermissions, ask: () => Promise<Result>): Promise<Result> {
  const statuses = await Promise.all(requiredPermissions[purpose].map(permissionStatus))
  const answer = ask()
  if (statuses.includes('askable')) void openOverlay('full', <Explanation title={t[purpose]} text={t[`${purpose}Use`]} until={answer} />)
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
        <strong id={page.titleId}>{title}</strong>
        {text}
      </span>
    </button>
  )
})
