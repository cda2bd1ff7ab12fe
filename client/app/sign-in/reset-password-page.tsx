import { observer } from 'mobx-react-lite'
import { NewPasswordFields } from '#client/mine/security/new-password-fields.tsx'
import { SmsCodeField } from '#client/sms-code/sms-code-field.tsx'
import { Button } from '#ui/button.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { PhoneField } from './phone-field.tsx'
import { ResetPasswordModel } from './reset-password-model.ts'
import css from './sign-in.module.css'
import { SignInFrame } from './sign-in-frame.tsx'
import { t } from './sign-in-texts.ts'

export default observer(function ResetPasswordPage({ phone }: { phone: string }) {
  const page = usePage()
  const model = usePageModel(() => new ResetPasswordModel(page, phone))
  const isFirst = model.step === 1
  return (
    <SignInFrame
      title={isFirst ? t.resetTitle : t.newTitle}
      onBack={() => page.back()}
      onSubmit={() => void (isFirst ? model.next() : model.reset())}
    >
      <ol className={css.steps}>
        <li data-reached>{t.stepPhone}</li>
        <li data-reached={!isFirst || undefined}>{t.stepPassword}</li>
      </ol>
      {isFirst ? (
        <PhoneStep model={model} />
      ) : (
        <NewPasswordFields model={model} label={t.newPassword} hint={t.resetNewHint} repeatHint={t.resetRepeatHint} />
      )}
      <div className={css.action}>
        <Button type="submit" wide busy={model.busy}>
          {isFirst ? t.next : t.reset}
        </Button>
      </div>
    </SignInFrame>
  )
})

const PhoneStep = observer(function PhoneStep({ model }: { model: ResetPasswordModel }) {
  return (
    <>
      <PhoneField value={model.phone} placeholder={t.resetPhoneHint} onChange={phone => model.change({ phone })} />
      <SmsCodeField code={model.code} onSend={() => void model.code.request(model.phone)} />
    </>
  )
})
