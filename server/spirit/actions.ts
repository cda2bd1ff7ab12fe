import { dayStart, mayAdopt, statusOf } from '#common/spirit/days.ts'
import { levelAt, type SpiritAction, stageAt } from '#common/spirit/growth.ts'
import type { SpiritConfig, SpiritPair } from '#common/spirit/records.ts'
import { inLanguage, type Language } from '#common/text.ts'
import type { Tx } from '#server/core/database.ts'
import { refuse } from '#server/core/refusal.ts'
import { findPair, type Pair, pairsOf, storePair } from './pairs.ts'
import { actionsToday, showPair } from './showing.ts'
import { type Spirits, spirits } from './spirits.ts'

/** An action of an account with the spirit (a pet) that it raises with `peerAccount`. */
interface SpiritCall<Input> {
  account: string
  input: Input & { peerAccount: string }
}

interface Adoption {
  templateId: string
  name?: string
}

export async function adopt(tx: Tx, { account, input }: SpiritCall<Adoption>, language: Language): Promise<SpiritPair> {
  const { config, pair } = await requirePair(tx, account, input.peerAccount)
  const template = config.templates.find(({ id }) => id === input.templateId)
  if (!template) return refuse(['没有这只精灵', 'There is no such spirit'])
  if (!mayAdopt(pair, config, tx.now)) {
    if (pair.exp === null) refuse(['再多聊几天就可以领养了', 'Chat on a few more days, then you can adopt one'])
    if (statusOf(pair, config, tx.now) !== 'GONE') refuse(['你们已经有一只精灵了', 'You have a spirit already'])
    refuse(['双方再互聊即可找回原宠，无需重新领养', 'Your spirit comes back when you both write again'])
  }
  if ((await countLiving(tx, account, config)) >= config.maxActivePerUser) {
    refuse([`最多同时养 ${config.maxActivePerUser} 只精灵`, `You can raise ${config.maxActivePerUser} spirits at the same time`])
  }
  const adopted = await storePair(tx, pair, config, {
    exp: 0,
    look: template.look,
    name: input.name ?? inLanguage(template.defaultName, language),
    adoptedBy: account,
    adoptedAt: tx.now,
    waitsSince: dayStart(tx.now, config),
  })
  return showPair(adopted, account, config, tx.now)
}

/** Counts the spirits (pets) that the account raises. Leaves out spirits that have left, and frozen ones. */
async function countLiving(tx: Tx, account: string, config: SpiritConfig): Promise<number> {
  const pairs = await pairsOf(tx, account, config, tx.now)
  return pairs.filter(pair => pair.exp !== null && ['ACTIVE', 'DECLINING'].includes(statusOf(pair, config, tx.now))).length
}

export async function interact(tx: Tx, { account, input: { peerAccount, action } }: SpiritCall<{ action: SpiritAction }>): Promise<SpiritPair> {
  const { config, pair, exp } = await requireSpirit(tx, account, peerAccount)
  if (!stageAt(levelAt(exp, config), config).actions.includes(action)) refuse(['当前阶段暂不可使用该互动', 'It is too small for that'])
  const care = countAction(pair, account, action, config, tx.now)
  const gain = action === 'PLAY' ? config.playExp : config.touchExp
  return showPair(await storePair(tx, pair, config, { care, exp: exp + gain }), account, config, tx.now)
}

export async function rename(tx: Tx, { account, input: { peerAccount, name } }: SpiritCall<{ name: string }>): Promise<SpiritPair> {
  const { config, pair } = await requireSpirit(tx, account, peerAccount)
  const care = countAction(pair, account, 'RENAME', config, tx.now)
  return showPair(await storePair(tx, pair, config, { care, name }), account, config, tx.now)
}

/** Counts the action, or refuses it beyond the daily limit. Each of the two friends has a limit of their own. */
function countAction(pair: Pair, account: string, what: SpiritAction | 'RENAME', config: SpiritConfig, now: number): string {
  const most = { TOUCH: config.touchDailyLimit, PLAY: config.playDailyLimit, RENAME: config.renameDailyLimit }[what]
  const done = actionsToday(pair, account, now)
  if (done[what] >= most) refuse(['今日次数已用完', 'That was enough for today'])
  return JSON.stringify({ ...JSON.parse(pair.care), [account]: { ...done, [what]: done[what] + 1 } })
}

/** Refuses people who are not friends, and friends whose spirit (their pet) is frozen. */
async function requirePair(tx: Tx, account: string, peerAccount: string): Promise<{ config: Spirits; pair: Pair }> {
  const config = spirits.content()
  if (!config.enabled) refuse(['聊天精灵功能未开启', 'There are no chat spirits here at the moment'])
  const pair = await findPair(tx, account, peerAccount, config, tx.now)
  if (!pair) return refuse(['只有好友才能一起养精灵', 'Only friends raise a spirit together'])
  if (pair.frozenSince !== null) refuse(['你们现在不能一起照顾精灵', 'You cannot look after it together at the moment'])
  return { config, pair }
}

async function requireSpirit(tx: Tx, account: string, peerAccount: string): Promise<{ config: Spirits; pair: Pair; exp: number }> {
  const { config, pair } = await requirePair(tx, account, peerAccount)
  const { exp } = pair
  if (exp === null || statusOf(pair, config, tx.now) === 'GONE') return refuse(['精灵已消失', 'Your spirit has left'])
  return { config, pair, exp }
}
