import {
  BadgeCheck,
  CalendarCheck2,
  ChartNoAxesColumn,
  ChevronRight,
  Hand,
  Hash,
  KeyRound,
  MessageCircleHeart,
  Settings,
  Star,
  Store,
  Tag,
  Trophy,
} from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { bubbleShopPage } from '#client/chat/bubble-styles/pages.ts'
import { favouritesPage } from '#client/chat/collections/pages.ts'
import { tagsPage } from '#client/contacts/tags/pages.ts'
import { welcomeMessagePage } from '#client/contacts/welcome-message/pages.ts'
import { LotteryRow } from '#client/lottery/lottery-row.tsx'
import { mallPage } from '#client/mall/pages.ts'
import { permissionsPage } from '#client/media/permissions/pages.ts'
import { profilePage } from '#client/mine/profile/pages.ts'
import { realNamePage } from '#client/mine/real-name/pages.ts'
import { settingsPage } from '#client/mine/settings/pages.ts'
import { tasksPage } from '#client/tasks/pages.ts'
import { levelPage, rankingPage } from '#client/wallet/levels/pages.ts'
import { prettyNumbersPage } from '#client/wallet/pretty-numbers/pages.ts'
import { WalletTiles } from '#client/wallet/wallet-tiles.tsx'
import { AccountNumber } from '#im/people/account-number.tsx'
import { PersonMarks } from '#im/people/marks.tsx'
import { people } from '#im/people/people.ts'
import { PersonAvatar } from '#im/people/person-avatar.tsx'
import { VipMark } from '#im/people/vip-name-text.tsx'
import { session } from '#im/session.ts'
import { Chip, Chips } from '#ui/chip.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'
import { Row, RowGroup } from '#ui/rows.tsx'
import css from './mine-tab.module.css'
import { OnlineChip } from './online-chip.tsx'
import { OwnQrButton } from './own-qr-button.tsx'

const t = texts({
  addTags: ['添加标签让好友更了解你', 'Add tags to tell friends who you are'],
  tasks: ['福利专区', 'Rewards'],
  tasksAbout: ['每日签到，做任务领Pevo和经验', 'Check in, do tasks, get Pevo'],
  mall: ['Tovrel商城', 'Tovrel Mall'],
  mallAbout: ['好物、订单与收货地址', 'Good things, and your orders'],
  level: ['Tovrel等级', 'Tovrel level'],
  levelAbout: ['查看等级详情与成长速度', 'How far you are, and how fast'],
  bubbles: ['个人气泡商城', 'Bubble shop'],
  bubblesAbout: ['VIP专属个性聊天气泡', 'Chat bubbles of your own'],
  realName: ['实名认证', 'Real name'],
  realNameAbout: ['提升账户安全等级', 'Makes your account safer'],
  favourites: ['收藏夹', 'Favourites'],
  favouritesAbout: ['在聊天里收藏的内容', 'What you keep from your chats'],
  welcomeMessage: ['个性欢迎语', 'Welcome message'],
  welcomeMessageAbout: ['自定义好友添加欢迎语', 'What new friends hear from you'],
  prettyNumbers: ['靓号集市', 'Special numbers'],
  prettyNumbersAbout: ['选购专属个性号码', 'Easy to remember, and yours alone'],
  ranking: ['全球排行榜', 'Global ranking'],
  rankingAbout: ['查看等级成长排名', 'Who grows fastest'],
  permissions: ['权限管理', 'Permissions'],
  permissionsAbout: ['管理应用权限', 'What the app may use'],
  settings: ['系统设置', 'Settings'],
  settingsAbout: ['应用设置', 'Language, version and more'],
})

const mostTags = 5

export const MineTab = observer(function MineTab() {
  const { realNameVerified } = people.badgesOf(session.accountId)
  return (
    <div className={css.tab}>
      <OwnCard />
      <WalletTiles />
      <RowGroup coloured>
        <Row start={<CalendarCheck2 />} title={t.tasks} detail={t.tasksAbout} onTap={() => void openPage(tasksPage)} />
        <Row start={<Store />} title={t.mall} detail={t.mallAbout} onTap={() => void openPage(mallPage)} />
        <LotteryRow />
        <Row start={<ChartNoAxesColumn />} title={t.level} detail={t.levelAbout} onTap={() => void openPage(levelPage)} />
        <Row start={<MessageCircleHeart />} title={t.bubbles} detail={t.bubblesAbout} end={<VipMark />} onTap={() => void openPage(bubbleShopPage)} />
        {!realNameVerified && <Row start={<BadgeCheck />} title={t.realName} detail={t.realNameAbout} onTap={() => void openPage(realNamePage)} />}
        <Row start={<Star />} title={t.favourites} detail={t.favouritesAbout} onTap={() => void openPage(favouritesPage, {})} />
        <Row start={<Hand />} title={t.welcomeMessage} detail={t.welcomeMessageAbout} onTap={() => void openPage(welcomeMessagePage)} />
        <Row start={<Hash />} title={t.prettyNumbers} detail={t.prettyNumbersAbout} onTap={() => void openPage(prettyNumbersPage)} />
        <Row start={<Trophy />} title={t.ranking} detail={t.rankingAbout} onTap={() => void openPage(rankingPage)} />
        <Row start={<KeyRound />} title={t.permissions} detail={t.permissionsAbout} onTap={() => void openPage(permissionsPage)} />
        <Row start={<Settings />} title={t.settings} detail={t.settingsAbout} onTap={() => void openPage(settingsPage)} />
      </RowGroup>
    </div>
  )
})

const OwnCard = observer(function OwnCard() {
  const { accountId } = session
  const badges = people.badgesOf(accountId)
  return (
    <header className={css.card}>
      <div className={css.state}>
        <OnlineChip />
      </div>
      <button type="button" className={css.who} onClick={() => void openPage(profilePage)}>
        <PersonAvatar accountId={accountId} size={64} />
        <span>
          <b>
            {people.nameOf(accountId)}
            <ChevronRight />
          </b>
          <PersonMarks badges={badges} withVip />
        </span>
      </button>
      <div className={css.number}>
        <AccountNumber accountId={accountId} />
        <OwnQrButton />
      </div>
      <button type="button" className={css.tags} onClick={() => void openPage(tagsPage)}>
        {badges.tags.length > 0 ? (
          <Chips>
            {badges.tags.slice(0, mostTags).map(tag => (
              <Chip key={tag}>{tag}</Chip>
            ))}
          </Chips>
        ) : (
          <>
            <Tag />
            {t.addTags}
          </>
        )}
        <ChevronRight />
      </button>
    </header>
  )
})
