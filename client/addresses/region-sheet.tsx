import { useCascaderAreaData as readRegions } from '@vant/area-data'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { texts } from '#ui/language.ts'
import { Wheel, Wheels } from '#ui/wheel.tsx'
import { WheelSheet } from '#ui/wheel-sheet.tsx'
import type { Region } from './choose-region.tsx'

const t = texts({
  title: ['选择地区', 'Choose a region'],
  province: ['省', 'Province'],
  city: ['市', 'City'],
  district: ['区县', 'District'],
})

type Regions = ReturnType<typeof readRegions>

/** All of China. A city's code begins with that of its province, and a district's with that of its city. */
const provinces = readRegions()

/** The first one where the code says nothing of it: another province was chosen. */
const regionAt = (regions: Regions = [], code: string) => regions.find(({ value }) => value.startsWith(code)) ?? regions[0]

export function findRegion(code: string) {
  const province = regionAt(provinces, code.slice(0, 2))
  const city = regionAt(province?.children, code.slice(0, 4))
  return { province, city, district: regionAt(city?.children, code) }
}

export default observer(function RegionSheet({ regionCode }: { regionCode: string }) {
  const [code, choose] = useState(regionCode)
  const { province, city, district } = findRegion(code)
  const answer: Region = {
    province: province?.text ?? '',
    city: city?.text ?? '',
    district: district?.text ?? '',
    regionCode: (district ?? city ?? province)?.value ?? '',
  }
  return (
    <WheelSheet title={t.title} answer={answer}>
      <Wheels>
        <RegionWheel label={t.province} regions={provinces} code={province?.value} onChoose={choose} />
        {/* New wheels begin at the top. */}
        <RegionWheel key={province?.value} label={t.city} regions={province?.children} code={city?.value} onChoose={choose} />
        <RegionWheel key={city?.value} label={t.district} regions={city?.children} code={district?.value} onChoose={choose} />
      </Wheels>
    </WheelSheet>
  )
})

interface RegionWheelProps {
  label: string
  regions?: Regions
  code?: string
  onChoose: (code: string) => void
}

function RegionWheel({ label, regions = [], code, onChoose }: RegionWheelProps) {
  return (
    <Wheel
      label={label}
      from={0}
      to={regions.length - 1}
      value={regions.findIndex(({ value }) => value === code)}
      onChange={place => onChoose(regions[place]?.value ?? '')}
      show={place => regions[place]?.text ?? ''}
    />
  )
}
