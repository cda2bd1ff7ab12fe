import { texts } from '#ui/language.ts'

export const t = texts({
  title: ['安全学堂', 'Security School'],
  latest: ['最新发布', 'Latest'],
  announcements: ['全部公告', 'All announcements'],
  nothing: ['还没有内容', 'Nothing here yet'],
  noNotices: ['还没有通知', 'No announcements yet'],
  notice: ['通知', 'Notice'],
})

export const slideTexts = texts({
  week: ['网络安全宣传周', 'Safe on the net'],
  weekAbout: ['共建网络安全，同享网络文明', 'It takes all of us'],
  fraud: ['防范电信网络诈骗', 'Calls that are after your money'],
  fraudAbout: ['不轻信、不转账、不泄密', 'Doubt them, pay nothing, tell nothing'],
  data: ['个人信息防护', 'What is yours stays yours'],
  dataAbout: ['守护隐私，人人有责', 'Look after your data, and that of others'],
})
