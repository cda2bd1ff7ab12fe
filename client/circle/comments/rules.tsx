import { observer } from 'mobx-react-lite'
import { texts } from '#ui/language.ts'
import css from './rules.module.css'

const t = texts({
  illegal: [(act: string) => `请勿${act}违法违规内容`, () => 'Nothing that is against the law'],
  contact: [(act: string) => `请勿${act}手机号、微信号、QQ 号等联系方式`, () => 'No phone numbers or other ways to reach people'],
  adverts: [(act: string) => `请勿${act}广告、垃圾信息`, () => 'No adverts and no spam'],
  harsh: [(act: string) => `请勿${act}色情、暴力等不良内容`, () => 'Nothing sexual or violent'],
  comment: ['评论', 'comment'],
  post: ['发布', 'post'],
  afterComment: ['违规处理：封号、禁止评论、发表动态等', 'Whoever does so can lose the right to comment and post, or the account'],
  afterPost: ['违规处理：封号、禁止评论、禁止发表动态等', 'Whoever does so can lose the right to comment and post, or the account'],
})

/** The rules that the person reads each time before they publish a comment or a post. */
export const Rules = observer(function Rules({ of }: { of: 'comment' | 'post' }) {
  const act = t[of]
  return (
    <div className={css.rules}>
      <ul>
        {[t.illegal, t.contact, t.adverts, t.harsh].map(rule => (
          <li key={rule(act)}>{rule(act)}</li>
        ))}
      </ul>
      <p>{of === 'comment' ? t.afterComment : t.afterPost}</p>
    </div>
  )
})
