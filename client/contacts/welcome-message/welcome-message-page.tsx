import { Crown } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { welcomeLimits } from '#common/welcome-message.ts'
import { Button } from '#ui/button.tsx'
import { Chip, Chips } from '#ui/chip.tsx'
import { TextArea } from '#ui/field.tsx'
import { usePage, usePageModel } from '#ui/navigation.tsx'
import { Note } from '#ui/note.tsx'
import { Page } from '#ui/page.tsx'
import { PageLoading } from '#ui/page-states.tsx'
import { Card } from '#ui/rows.tsx'
import { Tips } from '#ui/tips.tsx'
import { WelcomeMessageModel } from './welcome-message-model.ts'
import css from './welcome-message-page.module.css'
import { phrases, t } from './welcome-message-texts.ts'

export default observer(function WelcomeMessagePage() {
  const page = usePage()
  const model = usePageModel(() => new WelcomeMessageModel(page))
  const { text, maySave } = model
  return (
    <Page
      title={t.title}
      actions={
        <Button look="plain" disabled={!model.isChanged} onTap={() => model.save()}>
          {t.save}
        </Button>
      }
    >
      {model.loading ? (
        <PageLoading />
      ) : (
        <>
          <Note amber>{t.civility}</Note>
          <Note>{t.about}</Note>
          <Card>
            <TextArea
              label={
                <span className={css.label}>
                  {t.write}
                  {!maySave && (
                    <i>
                      <Crown />
                      {t.forVip}
                    </i>
                  )}
                </span>
              }
              value={text}
              onChange={text => model.write(text)}
              maxLength={welcomeLimits.most}
              placeholder={t.placeholder}
            />
            <p className={css.rule}>
              {t.rule}
              {!maySave && t.savingTakesVip}
            </p>
          </Card>
          <Card title={t.phrases}>
            <Chips>
              {phrases.map(phrase => (
                <Chip key={phrase} on={phrase === text} onTap={() => model.write(phrase)}>
                  {phrase}
                </Chip>
              ))}
            </Chips>
          </Card>
          <Tips title={t.tips}>{t.tipLines}</Tips>
        </>
      )}
    </Page>
  )
})
