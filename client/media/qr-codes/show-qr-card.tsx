import { definePage, openOverlay } from '#ui/navigation.tsx'

export interface QrCard {
  /** What the code says. */
  link: string
  name: string
  /** A quiet line below the name. */
  detail?: string
  /** Address of a picture, which may be missing. */
  avatar: string
  /** What the colour comes from where there is none: the account or the team. */
  seed: string
}

export interface QrSheetProps {
  title: string
  card: QrCard
  fileName: string
  saved: string
  notSaved: string
}

const qrSheet = definePage<QrSheetProps>('qr-card', () => import(`./qr-sheet.tsx`))

/** A code for others to scan, as a picture that can also be kept and sent on. */
export const showQrCard = (sheet: QrSheetProps): Promise<void> => openOverlay('sheet', <qrSheet.View {...sheet} />)
