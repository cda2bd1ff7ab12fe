import { observer } from 'mobx-react-lite'
import { phoneIn } from '#common/accounts.ts'
import { addressLimits, type NewAddress } from '#common/addresses.ts'
import { ChoiceField, Field, TextArea } from '#ui/field.tsx'
import { texts } from '#ui/language.ts'
import { Card } from '#ui/rows.tsx'
import { chooseRegion } from './choose-region.tsx'

const t = texts({
  name: ['收件人', 'Receiver'],
  nameHint: ['请输入收件人姓名', 'Name of the receiver'],
  mobile: ['手机号', 'Mobile number'],
  mobileHint: ['请输入手机号', 'For the courier'],
  region: ['所在地区', 'Region'],
  regionHint: ['请选择省市区', 'Choose a region'],
  detail: ['详细地址', 'Street and house'],
  detailHint: ['街道、楼牌号等', 'Also building and room'],
})

type ReceiverDraft = Omit<NewAddress, 'isDefault'>

export const noReceiver: ReceiverDraft = {
  receiverName: '',
  receiverMobile: '',
  province: '',
  city: '',
  district: '',
  regionCode: '',
  detailAddress: '',
}

interface ReceiverFieldsProps {
  value: ReceiverDraft
  onChange: (change: Partial<ReceiverDraft>) => void
}

/** Form fields for the receiver of a parcel. The server checks them when the form is sent. */
export const ReceiverFields = observer(function ReceiverFields({ value, onChange }: ReceiverFieldsProps) {
  const { receiverName, receiverMobile, province, city, district, regionCode, detailAddress } = value
  const changeRegion = async () => {
    const region = await chooseRegion(regionCode)
    if (region) onChange(region)
  }
  return (
    <Card>
      <Field
        label={t.name}
        placeholder={t.nameHint}
        autoComplete="name"
        enterKeyHint="next"
        maxLength={addressLimits.name}
        value={receiverName}
        onChange={receiverName => onChange({ receiverName })}
      />
      <Field
        label={t.mobile}
        placeholder={t.mobileHint}
        type="tel"
        autoComplete="tel-national"
        enterKeyHint="done"
        value={receiverMobile}
        onChange={text => onChange({ receiverMobile: phoneIn(text) })}
      />
      <ChoiceField
        label={t.region}
        placeholder={t.regionHint}
        value={[province, city, district].filter(Boolean).join(' ')}
        onTap={() => void changeRegion()}
      />
      <TextArea
        label={t.detail}
        placeholder={t.detailHint}
        lines={2}
        maxLength={addressLimits.detail}
        value={detailAddress}
        onChange={detailAddress => onChange({ detailAddress })}
      />
    </Card>
  )
})
