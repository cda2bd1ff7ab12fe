import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { rewritable, writeAgain } from '#client/chat/messages/rewriting.ts'
import { texts } from '#ui/language.ts'
import type { ViewProps } from './kind.ts'
import css from './kinds.module.css'
import { revoked } from './revoked.ts'

const t = texts({ writeAgain: [' 重新编辑 >', ' Reedit >'] })

export const RevokedView = observer(function RevokedView({ message, chat }: ViewProps) {
  const written = rewritable(message)
  const until = written?.until
  const [over, setOver] = useState<number>()
  useEffect(() => {
    if (until === undefined) return
    const timer = setTimeout(() => setOver(until), until - Date.now())
    return () => clearTimeout(timer)
  }, [until])
  return (
    <>
      {revoked.line(message)}
      {chat && !chat.session.silencedBy && written && over !== until && (
        <button type="button" className={css.again} onClick={() => void writeAgain(chat, written)}>
          {t.writeAgain}
        </button>
      )}
    </>
  )
})
