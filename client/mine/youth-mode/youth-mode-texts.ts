import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['青少年模式', 'Youth mode'],
  about: ['守护孩子健康成长', 'For children'],
  on: ['已打开', 'On'],
  off: ['未打开', 'Off'],
  isOn: ['保护已打开', 'It is on'],
  isOff: ['点一下打开保护', 'Tap to turn it on'],
  mind: ['注意一下', 'Good to know'],
  mindText: [
    '打开青少年模式后，部分功能会受到限制。关闭或修改设置需要验证家长密码，请把密码收好。',
    'Youth mode closes some of the app on this device. Only the parent password opens it again: keep it safe.',
  ],

  turnOn: ['打开青少年模式', 'Turn on youth mode'],
  closes: [
    '打开青少年模式后，以下功能会受限：\n• 音视频通话\n• 部分娱乐功能\n（社区、商城、抽奖、充值和购买）',
    'On this device, it closes:\n• calls\n• what passes the time\n(community, mall, lucky draw, paying)',
  ],
  next: ['继续', 'Continue'],
  newPassword: ['设定家长密码', 'Parent password'],
  choose: ['请设置 6 位数字密码', 'Choose 6 digits'],
  repeat: ['请再输一次密码', 'Enter them once more'],
  confirmOn: ['确认打开', 'Turn it on'],
  sixDigits: ['密码为 6 位数字', 'The password has 6 digits'],
  different: ['两次输入的密码不一样', 'The passwords differ'],
  turnedOn: ['青少年模式已打开', 'Youth mode is on'],

  turnOff: ['关掉青少年模式', 'Turn off youth mode'],
  enter: ['请输入家长密码来关闭青少年模式', 'Enter the parent password'],
  confirmOff: ['确认关掉', 'Turn it off'],
  wrong: ['密码不对，请重试', 'Wrong password. Please try again.'],
  wait: [(minutes: number) => `错误次数太多，请 ${minutes} 分钟后再试`, minutes => `Too many tries. Please wait ${minutes} min.`],
  turnedOff: ['青少年模式已关掉', 'Youth mode is off'],
})
