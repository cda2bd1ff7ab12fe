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

/** All provinces of China, with their cities and districts. The first two digits of a code name the province, the first four the city. */
const provinces = readRegions()

/** Finds a region by the first digits of its code. Returns the first region if the person has not chosen one yet. */
const findRegionByCode = (regions: Regions = [], code: string) => regions.find(({ value }) => value.startsWith(code)) ?? regions[0]

export function findRegion(code: string) {
  const province = findRegionByCode(provinces, code.slice(0, 2))
  const city = findRegionByCode(province?.children, code.slice(0, 4))
  return { province, city, district: findRegionByCode(city?.children, code) }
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
        {/* With a new key, React creates a new wheel, which starts at its first entry. */}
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
