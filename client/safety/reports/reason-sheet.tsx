import { observer } from 'mobx-react-lite'
import type { ReportReason } from '#common/reports.ts'
import { openOverlay, usePage } from '#ui/navigation.tsx'
import { ChoiceRow } from '#ui/rows.tsx'
import { SheetFrame } from '#ui/sheet-frame.tsx'
import { ReasonIcon, reasonColour } from './reason-icon.tsx'
import { t } from './report-texts.ts'

export const chooseReason = (reasons: readonly ReportReason[], chosen?: string): Promise<ReportReason | undefined> =>
  openOverlay<ReportReason>('sheet', <ReasonSheet reasons={reasons} chosen={chosen} />)

const ReasonSheet = observer(function ReasonSheet({ reasons, chosen }: { reasons: readonly ReportReason[]; chosen?: string }) {
  const sheet = usePage<ReportReason>()
  return (
    <SheetFrame title={t.chooseReason} fixed>
      <div role="radiogroup" aria-label={t.chooseReason}>
        {reasons.map(reason => {
          const { id, name, description } = reason
          const isChosen = id === chosen
          return (
            <ChoiceRow
              key={id}
              start={<ReasonIcon type={id} color={isChosen ? reasonColour(id) : undefined} />}
              title={name}
              detail={description}
              chosen={isChosen}
              onTap={() => sheet.close(reason)}
            />
          )
        })}
      </div>
    </SheetFrame>
  )
})
