import { language } from './language.ts'

/** What the server and the rules of both sides say comes in Chinese. Here are the twins of what people read most. */
const english: Record<string, string> = {
  网络连接等待超时: 'The network is too slow',
  '网络连不上，请检查网络设置': 'No connection. Please check your network.',
  '登录状态已过期，请重新登录': 'Your session has ended. Please sign in again.',
  没有访问权限: 'You may not see this',
  请求的内容不存在: 'This does not exist any more',
  服务器出错了: 'Something went wrong on the server',
  数据操作失败: 'That did not work',
  请先登录: 'Please sign in first',
  '操作太频繁，请稍后再试': 'Too many tries. Please wait a while.',
  '今天上传的文件太多，请明天再试': 'Too many files for one day. Please try again tomorrow.',
  '今天获取验证码的次数太多，请明天再试': 'Too many codes for one day. Please try again tomorrow.',

  账号或密码不正确: 'Wrong account or password',
  '尝试次数太多，请稍后再试': 'Too many tries. Please wait ten minutes.',
  '账号已被冻结，如有疑问请联系客服': 'This account is frozen. Our support can tell you more.',
  '账号已被封禁，如有疑问请联系客服': 'This account is banned. Our support can tell you more.',
  账号已注销: 'This account was deleted',
  该手机号还没有注册: 'Nobody has registered with this number',
  '该手机号已注册，请直接登录': 'This number is registered already. Please sign in.',
  手机号格式不正确: 'This is not a phone number',
  验证码不正确: 'Wrong code',
  '验证码已失效，请重新获取': 'This code no longer works. Please ask for a new one.',
  '验证码已发送，请一分钟后再试': 'A code was sent just now. Please wait a minute.',

  请填写密码: 'Enter your password',
  密码不能少于6位: 'At least 6 characters',
  密码必须包含大小写字母和数字: 'Use capital and small letters and digits',
  原密码不正确: 'The old password is wrong',

  请填写昵称: 'Enter a name',
  昵称最多10个字: 'At most 10 characters',
  '昵称包含敏感词，请修改': 'This name is not allowed',
  用户不存在: 'This account does not exist',
  该用户不存在或已注销: 'This account does not exist',
  对方不允许添加好友: 'They take no friend requests',
}

/** In the person's language, if there is a twin. */
export function translate(text: string): string {
  return language.current === 'en' ? (english[text] ?? text) : text
}
