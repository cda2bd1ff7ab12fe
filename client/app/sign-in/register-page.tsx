import { observer } from 'mobx-react-lite'
import { ConsentRow } from '#client/agreements/consent-row.tsx'
import { NewPasswordFields } from '#client/mine/security/new-password-fields.tsx'
import { SmsCodeField } from '#client/sms-code/sms-code-field.tsx'
import { Button } from '#ui/button.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { PhoneField } from './phone-field.tsx'
import { RegisterModel } from './register-model.ts'
import css from './sign-in.module.css'
import { SignInFrame } from './sign-in-frame.tsx'
import { fillInSignIn } from './sign-in-model.ts'
import { t } from './sign-in-texts.ts'

export default observer(function RegisterPage({ phone }: { phone: string }) {
  const page = usePage()
  const model = usePageModel(() => new RegisterModel(page, phone))
  const toSignIn = () => {
    if (model.phone) fillInSignIn({ phone: model.phone })
    page.close()
  }
  return (
    <SignInFrame title={t.createAccount} about={t.createAbout} onBack={() => page.back()} onSubmit={() => void model.register()}>
      <PhoneField value={model.phone} onChange={phone => model.change({ phone })} />
      <SmsCodeField code={model.code} onSend={() => void model.sendCode()} />
      <NewPasswordFields model={model} label={t.password} hint={t.newPasswordHint} repeatHint={t.repeatHint} />
      <ConsentRow agreed={model.agreed} onChange={agreed => model.change({ agreed })} />
      <div className={css.action}>
        <Button type="submit" wide busy={model.busy} incomplete={!model.canRegister}>
          {t.register}
        </Button>
      </div>
      <p className={css.other}>
        {t.haveAccount}
        <Button look="plain" onTap={toSignIn}>
          {t.toSignIn}
        </Button>
      </p>
    </SignInFrame>
  )
})
