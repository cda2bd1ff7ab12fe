import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { QrCode } from '#client/media/qr-codes/qr-code.tsx'
import { Button } from '#ui/button.tsx'
import { Spinner } from '#ui/spinner.tsx'
import css from './qr-sign-in.module.css'
import { QrSignInModel } from './qr-sign-in-model.ts'
import { t } from './sign-in-texts.ts'

export default observer(function QrSignIn() {
  const [model] = useState(() => new QrSignInModel())
  useEffect(() => () => model.dispose(), [model])
  const { link, state, message } = model
  return (
    <section className={css.scan}>
      <div className={css.code}>
        {state === 'waiting' && (link ? <QrCode text={link} label={t.byScan} /> : <Spinner />)}
        {state === 'scanned' && (
          <>
            <b>{t.scanned}</b>
            {t.confirmThere}
          </>
        )}
        {state === 'over' && (
          <>
            {message}
            <Button look="soft" onTap={() => void model.renew()}>
              {t.newCode}
            </Button>
          </>
        )}
      </div>
      <p>{t.howToScan}</p>
    </section>
  )
})
