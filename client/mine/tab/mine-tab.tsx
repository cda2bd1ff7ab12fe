import {
  BadgeCheck,
  ChartNoAxesColumn,
  Gift,
  GraduationCap,
  Hand,
  Hash,
  Headset,
  KeyRound,
  MessageCircleHeart,
  Settings,
  ShieldCheck,
  Star,
  Store,
  Trophy,
} from 'lucide-react'
import { observable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { bubbleShopPage } from '#client/chat/bubble-styles/pages.ts'
import { favouritesPage } from '#client/chat/collections/pages.ts'
import { welcomeMessagePage } from '#client/contacts/welcome-message/pages.ts'
import { customerServicePage } from '#client/customer-service/pages.ts'
import { levelPage, rankingPage } from '#client/levels/pages.ts'
import { mallPage } from '#client/mall/pages.ts'
import { permissionsPage } from '#client/media/permissions/pages.ts'
import { securityPage } from '#client/mine/security/pages.ts'
import { settingsPage } from '#client/mine/settings/pages.ts'
import { prettyNumbersPage } from '#client/pretty-numbers/pages.ts'
import { realNamePage } from '#client/real-name/pages.ts'
import { schoolPage } from '#client/safety/school/pages.ts'
import { tasksPage } from '#client/tasks/pages.ts'
import { WalletTiles } from '#client/wallet/wallet-tiles.tsx'
import { people } from '#im/people/people.ts'
import { VipBadge } from '#im/people/vip-name-text.tsx'
import { session } from '#im/session.ts'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import { Shortcut, Shortcuts } from '#ui/shortcuts.tsx'
import css from './mine-tab.module.css'
import { OwnBar } from './own-bar.tsx'
import { OwnCard } from './own-card.tsx'

const t = texts({
  tasks: ['福利专区', 'Rewards'],
  mall: ['Tovrel商城', 'Mall'],
  favourites: ['收藏夹', 'Favourites'],
  security: ['账号安全', 'Security'],
  school: ['安全学堂', 'Stay safe'],
  level: ['Tovrel等级', 'Tovrel level'],
  levelAbout: ['查看等级详情与成长速度', 'How far you are, and how fast'],
  bubbles: ['个人气泡商城', 'Bubble shop'],
  bubblesAbout: ['VIP专属个性聊天气泡', 'Chat bubbles of your own'],
  realName: ['实名认证', 'Real name'],
  realNameAbout: ['提升账户安全等级', 'Makes your account safer'],
  welcomeMessage: ['个性欢迎语', 'Welcome message'],
  welcomeMessageAbout: ['自定义好友添加欢迎语', 'What new friends hear from you'],
  prettyNumbers: ['靓号集市', 'Special numbers'],
  prettyNumbersAbout: ['选购专属个性号码', 'Easy to remember, and yours alone'],
  ranking: ['全球排行榜', 'Global ranking'],
  rankingAbout: ['查看等级成长排名', 'Who grows fastest'],
  support: ['客服中心', 'Customer service'],
  supportAbout: ['联系客服解决问题', 'Answers, and people who help'],
  permissions: ['权限管理', 'Permissions'],
  permissionsAbout: ['管理应用权限', 'What the app may use'],
  settings: ['系统设置', 'Settings'],
  settingsAbout: ['应用设置', 'Language, version and more'],
})

/** Whether the person has opened the tab. It is drawn soon after the start, but sends no requests before it is opened. */
const wasOpened = observable.box(false)
export const markMineTabOpened = (): void => runInAction(() => wasOpened.set(true))

/** Pixels. When the tab is scrolled further than this, the name is out of view, and a bar at the top shows it. */
const barAbove = 80

export default observer(function MineTab() {
  const [hasBar, setHasBar] = useState(false)
  const { realNameVerified } = people.badgesOf(session.accountId)
  return (
    <div className={css.tab} onScroll={event => setHasBar(event.currentTarget.scrollTop > barAbove)}>
      {hasBar && <OwnBar />}
      <OwnCard wasOpened={wasOpened.get()} />
      <WalletTiles wasOpened={wasOpened.get()} />
      <Shortcuts>
        <Shortcut icon={<Gift />} title={t.tasks} badge="GO" onTap={() => void openPage(tasksPage)} />
        <Shortcut icon={<Store />} title={t.mall} onTap={() => void openPage(mallPage)} />
        <Shortcut icon={<Star />} title={t.favourites} onTap={() => void openPage(favouritesPage, {})} />
        <Shortcut icon={<ShieldCheck />} title={t.security} onTap={() => void openPage(securityPage)} />
        <Shortcut icon={<GraduationCap />} title={t.school} onTap={() => void openPage(schoolPage)} />
      </Shortcuts>
      <RowGroup coloured>
        <Row start={<ChartNoAxesColumn />} title={t.level} detail={t.levelAbout} onTap={() => void openPage(levelPage)} />
        <Row
          start={<MessageCircleHeart />}
          title={t.bubbles}
          detail={t.bubblesAbout}
          end={<VipBadge />}
          onTap={() => void openPage(bubbleShopPage)}
        />
        {!realNameVerified && <Row start={<BadgeCheck />} title={t.realName} detail={t.realNameAbout} onTap={() => void openPage(realNamePage)} />}
        <Row start={<Hand />} title={t.welcomeMessage} detail={t.welcomeMessageAbout} onTap={() => void openPage(welcomeMessagePage)} />
        <Row start={<Hash />} title={t.prettyNumbers} detail={t.prettyNumbersAbout} onTap={() => void openPage(prettyNumbersPage)} />
        <Row start={<Trophy />} title={t.ranking} detail={t.rankingAbout} onTap={() => void openPage(rankingPage)} />
      </RowGroup>
      <RowGroup coloured>
        <Row start={<Headset />} title={t.support} detail={t.supportAbout} onTap={() => void openPage(customerServicePage)} />
        <Row start={<KeyRound />} title={t.permissions} detail={t.permissionsAbout} onTap={() => void openPage(permissionsPage)} />
        <Row start={<Settings />} title={t.settings} detail={t.settingsAbout} onTap={() => void openPage(settingsPage)} />
      </RowGroup>
      <footer className={css.foot}>
        © Tovrel
        <span>{import.meta.env.VITE_REGISTRATION}</span>
      </footer>
    </div>
  )
})
