import { definePage, openOverlay } from '#ui/navigation.tsx'

export interface QrCard {
  /** Text of the QR code. */
  link: string
  name: string
  /** A grey line below the name. */
  detail?: string
  /** Address of a picture, or "". */
  avatar: string
  /** Account or team id, which determines the background colour if there is no picture. */
  seed: string
  ofTeam?: boolean
}

export interface QrSheetProps {
  title: string
  card: QrCard
  fileName: string
  saved: string
  notSaved: (why: string) => string
}

const qrSheet = definePage<QrSheetProps>('qr-card', () => import(`./qr-sheet.tsx`))

/** Shows a QR code that another person can scan. It is a picture, which can be saved and shared. */
export const showQrCard = (sheet: QrSheetProps): Promise<void> => openOverlay('sheet', <qrSheet.View {...sheet} />)
