import { permissionStatus } from '#platform/permissions.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  speak: ['按住说话', 'Hold to talk'],
  holdSeconds: [(most: number) => `按住说话（最长${most}秒）`, most => `Hold to talk (up to ${most} s)`],
  holdMinutes: [(most: number) => `按住说话（最长${most}分钟）`, most => `Hold to talk (up to ${most} min)`],
  release: ['松开发送，按住滑到空白区域取消', 'Release to send, hold and swipe to an empty area to cancel'],
  releaseOutside: ['松开手指，取消发送', 'Release to cancel'],
  tooShort: ['说话时间太短', 'Talk too short'],

  dictate: ['语音转文字', 'Voice to text'],
  finish: ['点击结束并转文字', 'Tap to finish and convert'],
  takesVip: ['语音转文字仅限VIP使用', 'Voice-to-text is VIP only'],
  nothingHeard: ['未识别到内容', 'No speech recognized'],
  notRecognised: ['语音识别失败', 'Speech recognition failed'],
})

const problems = texts({
  notSecure: ['浏览器只允许HTTPS网页使用麦克风', 'Browsers let only HTTPS pages use the microphone.'],
  blocked: ['请在设置页面添加麦克风权限', 'Please give your phone micro permission'],
  refused: ['权限获取失败，请前往系统设置页面设置', 'Failed to get permission. Please go to system settings to grant it.'],
  missing: ['没有找到麦克风', 'No microphone was found.'],
  busy: ['麦克风打不开，可能正被其他应用使用', 'The microphone does not open. Another app may be using it.'],
})

/** Tells the user why the microphone did not open. */
export async function noMicrophoneText(error: unknown): Promise<string> {
  const name = error instanceof DOMException ? error.name : ''
  const status = await permissionStatus('microphone')
  if (status === 'missing') return problems.notSecure
  if (name === 'NotAllowedError') return status === 'blocked' ? problems.blocked : problems.refused
  return name === 'NotFoundError' ? problems.missing : problems.busy
}
