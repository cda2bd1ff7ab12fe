import { Apple, Globe, Laptop, Monitor, Smartphone } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Chip } from '#ui/chip.tsx'
import { copyToClipboard } from '#ui/copy.ts'
import { IconTile } from '#ui/icon-tile.tsx'
import { texts } from '#ui/language.ts'
import { Page } from '#ui/page.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { Tips } from '#ui/tips.tsx'
import css from './downloads-page.module.css'

const t = texts({
  title: ['Tovrel下载方式', 'Get Tovrel'],
  about: ['多端同步，聊起来更方便', 'Your chats, on every device'],
  android: ['Android 下载', 'Android'],
  androidNote: ['需 Android 6.0 或更高版本', 'Android 6.0 or newer'],
  ios: ['苹果下载', 'iPhone'],
  iosNote: ['支持 iOS 12.0 及以上版本', 'iOS 12.0 or newer'],
  mac: ['Mac下载', 'Mac'],
  macNote: ['支持 macOS 11.0 及以上版本', 'macOS 11.0 or newer'],
  windows: ['Windows下载', 'Windows'],
  windowsNote: ['支持 Windows 10 及以上版本', 'Windows 10 or newer'],
  web: ['电脑网页版', 'Web'],
  webNote: ['打开浏览器就能用', 'Opens in any browser'],
  copy: ['复制', 'Copy'],
  copied: [(title: string) => `${title}链接复制好了`, title => `Link for ${title} copied`],
  tips: ['注意一下', 'Good to know'],
  packageTips: [
    '复制链接后，用浏览器打开就能下载\n请走官方渠道下载，别装到来路不明的包\n',
    'Open the copied link in a browser\nTake the app from here only, not from strangers\n',
  ],
  synced: ['多端登录，消息随时同步', 'Your messages are on all your devices'],
})

const { VITE_ANDROID_APP, VITE_IOS_APP, VITE_MAC_APP, VITE_WINDOWS_APP } = import.meta.env

const all: readonly ['android' | 'ios' | 'mac' | 'windows' | 'web', ReactNode, address: string][] = [
  ['android', <Smartphone key="android" />, VITE_ANDROID_APP],
  ['ios', <Apple key="ios" />, VITE_IOS_APP],
  ['mac', <Laptop key="mac" />, VITE_MAC_APP],
  ['windows', <Monitor key="windows" />, VITE_WINDOWS_APP],
  ['web', <Globe key="web" />, location.origin],
]
const downloads = all.filter(([, , address]) => address)

export default observer(function DownloadsPage() {
  return (
    <Page title={t.title}>
      <header className={css.app}>
        <img src="/icon.svg" alt="" />
        <span>
          <b>Tovrel</b>
          {t.about}
        </span>
      </header>
      <RowGroup>
        {downloads.map(([platform, icon, address]) => (
          <Row
            key={platform}
            start={<IconTile>{icon}</IconTile>}
            title={t[platform]}
            detail={t[`${platform}Note`]}
            end={<Chip onTap={() => void copyToClipboard(address, t.copied(t[platform]))}>{t.copy}</Chip>}
          />
        ))}
      </RowGroup>
      <Tips title={t.tips}>{(downloads.length > 1 ? t.packageTips : '') + t.synced}</Tips>
    </Page>
  )
})
