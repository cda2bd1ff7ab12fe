import type { OngoingCall } from '#client/calls/ongoing-call.ts'
import { CallType } from '#common/calls.ts'
import { texts } from '#ui/language.ts'

export const t = texts({
  hangUp: ['挂断', 'hangUp'],
  accept: ['接听', 'accept'],
  microphoneIsOn: ['麦克风已开启', 'microphoneIsOn'],
  microphoneIsOff: ['麦克风已关闭', 'microphoneIsOff'],
  speakerIsOn: ['扬声器已开启', 'speakerIsOn'],
  speakerIsOff: ['扬声器已关闭', 'speakerIsOff'],
  cameraIsOn: ['摄像头已开启', 'cameraIsOn'],
  cameraIsOff: ['摄像头已关闭', 'cameraIsOff'],
  switchCamera: ['切换摄像头', 'Switch camera'],
  makeSmall: ['缩小', 'Make small'],
  backToCall: ['回到通话', 'Back to the call'],
  swap: ['换到大画面', 'Make this picture large'],
  captions: ['字幕', 'Captions'],

  micOn: ['麦克风已开', 'Mic On'],
  micOff: ['麦克风已关', 'Mic Off'],
  speakerOn: ['扬声器已开', 'Speaker On'],
  speakerOff: ['扬声器已关', 'Speaker Off'],
  cameraOn: ['摄像头已开', 'Camera On'],
  cameraOff: ['摄像头已关', 'Camera Off'],
  waiting: ['等待接听', 'Waiting'],
  ignore: ['忽略', 'Ignore'],
  invitesToTeamCall: ['邀请你加入群呼...', 'invites you to join group call...'],
  othersInCall: [(count: number) => `还有 ${count} 人参与通话：`, count => `${count} others in call:`],

  videoCall: ['视频通话', 'Video Call'],
  voiceCall: ['语音通话', 'Voice Call'],
  whoToCall: ['选择通话成员', 'Who to call'],
  call: [(count: number) => `呼叫(${count})`, count => `Call(${count})`],
  full: ['群呼人数已达上限', 'Group call is full'],
  takesVip: ['开通VIP会员即可使用音视频通话功能', 'With VIP you can make audio and video calls'],
  mayNotAnswer: ['新通话呼入，但因权限不足，无法接听。请确认摄像头/麦克风权限已开启。', 'insufficient permissions'],
})

/** The kind of call, shown below the caller's name. The name of a team follows on a line of its own. */
export function callTitle({ teamId, teamName, callType }: Pick<OngoingCall, 'teamId' | 'teamName' | 'callType'>): string {
  if (teamId) return [t.invitesToTeamCall, teamName].filter(Boolean).join('\n')
  return callType === CallType.video ? t.videoCall : t.voiceCall
}
