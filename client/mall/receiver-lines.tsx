import { MapPin } from 'lucide-react'
import { addressLine, type Receiver } from '#common/addresses.ts'
import { maskMobile } from '#common/masks.ts'
import css from './receiver-lines.module.css'

/** The receiver's name, phone number and address. */
export function ReceiverLines({ receiver }: { receiver: Receiver }) {
  return (
    <span className={css.receiver}>
      <MapPin />
      <span>
        <b>
          {receiver.receiverName} {maskMobile(receiver.receiverMobile)}
        </b>
        <small>{addressLine(receiver)}</small>
      </span>
    </span>
  )
}
