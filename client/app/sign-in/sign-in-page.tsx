import { Lock, QrCode, Smartphone, UserRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { ConsentRow } from '#client/agreements/consent-row.tsx'
import { SmsCodeField } from '#client/sms-code/sms-code-field.tsx'
import { Button } from '#ui/button.tsx'
import { Field } from '#ui/field.tsx'
import { lazyView } from '#ui/lazy-view.tsx'
import { definePage, openPage, usePage, usePageModel } from '#ui/navigation.tsx'
import { Segments } from '#ui/segments.tsx'
import { appealPage } from './pages.ts'
import { PhoneField } from './phone-field.tsx'
import css from './sign-in.module.css'
import { SignInFrame } from './sign-in-frame.tsx'
import { SignInModel } from './sign-in-model.ts'
import { t } from './sign-in-texts.ts'

const registerPage = definePage<{ phone: string }>('register', () => import(`./register-page.tsx`))
const resetPasswordPage = definePage<{ phone: string }>('reset-password', () => import(`./reset-password-page.tsx`))

/** Loaded on demand: phones never show the QR code. */
const QrSignIn = lazyView(() => import('./qr-sign-in.tsx'))
const isComputer = () => matchMedia('(min-width: 768px) and (pointer: fine)').matches

export default observer(function SignInPage() {
  const page = usePage()
  const model = usePageModel(() => new SignInModel(page))
  return (
    <SignInFrame
      title="Tovrel"
      about={t.slogan}
      onSubmit={() => void model.signIn()}
      foot={
        <>
          <Button look="plain" onTap={() => void openPage(resetPasswordPage, { phone: model.typedPhone })}>
            {t.forgotten}
          </Button>
          <Button look="plain" onTap={() => void openPage(appealPage, { phone: model.typedPhone })}>
            {t.appeal}
          </Button>
        </>
      }
    >
      <div className={css.modes}>
        <Segments
          label={t.way}
          segments={[
            { value: 'password', icon: <UserRound />, label: t.byPassword },
            { value: 'code', icon: <Smartphone />, label: t.byCode },
            ...(isComputer() ? [{ value: 'scan', icon: <QrCode />, label: t.byScan } as const] : []),
          ]}
          value={model.mode}
          onChange={mode => model.choose(mode)}
        />
      </div>
      {model.mode === 'scan' ? (
        <QrSignIn />
      ) : (
        <>
          {model.mode === 'password' ? <PasswordFields model={model} /> : <CodeFields model={model} />}
          <ConsentRow agreed={model.agreed} onChange={agreed => model.change({ agreed })} />
          <div className={css.action}>
            <Button type="submit" wide busy={model.busy} incomplete={!model.canSignIn}>
              {t.signIn}
            </Button>
          </div>
        </>
      )}
      <p className={css.other}>
        {t.noAccount}
        <Button look="plain" onTap={() => void openPage(registerPage, { phone: model.typedPhone })}>
          {t.toRegister}
        </Button>
      </p>
    </SignInFrame>
  )
})

const PasswordFields = observer(function PasswordFields({ model }: { model: SignInModel }) {
  return (
    <>
      <Field
        label={t.account}
        placeholder={t.accountHint}
        autoComplete="username"
        value={model.account}
        error={model.accountError}
        onChange={account => model.change({ account })}
        start={<UserRound />}
      />
      <Field
        label={t.password}
        placeholder={t.passwordHint}
        type="password"
        autoComplete="current-password"
        value={model.password}
        error={model.passwordError}
        onChange={password => model.change({ password })}
        start={<Lock />}
      />
    </>
  )
})

const CodeFields = observer(function CodeFields({ model }: { model: SignInModel }) {
  return (
    <>
      <PhoneField value={model.phone} error={model.phoneError} onChange={phone => model.change({ phone })} />
      <SmsCodeField code={model.code} onSend={() => void model.sendCode()} />
    </>
  )
})
