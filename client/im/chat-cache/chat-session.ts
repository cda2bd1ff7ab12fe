import { makeAutoObservable, observableRef, observableShallow, runInAction } from 'mobx'
import { serviceAccounts } from '#common/accounts.ts'
import { isAiAccount } from '#common/ai.ts'
import { succeeded } from '#common/im/codes.ts'
import { readConversationId } from '#common/im/ids.ts'
import { type ConversationId, type ConversationType, MemberRole, type MessageRef, P2P, TEAM, type Team, type TeamMember } from '#common/im/records.ts'
import { hasTeamRight, isDiscussionGroup, mayKick, readMemberRights, type TeamRight } from '#common/im/teams.ts'
import { conversationList } from '#im/conversations/conversation-list.ts'
import { aiUsers } from '#im/people/ai-users.ts'
import { people } from '#im/people/people.ts'
import type { Im } from '#im/sdk/types.ts'
import { PinnedMessages } from './pinned-messages.ts'

const firstPageSize = 100
const largestPageSize = 1000

/** Sorts the owner first, then managers, then members by the time of joining. */
function compareMembers(a: TeamMember, b: TeamMember): number {
  const rank = ({ memberRole }: TeamMember) => [MemberRole.owner, MemberRole.manager, MemberRole.normal].indexOf(memberRole)
  return rank(a) - rank(b) || (a.joinTime || Number.POSITIVE_INFINITY) - (b.joinTime || Number.POSITIVE_INFINITY) || 0
}

/**
 * Data of an open chat: its pinned messages, and for a team also its settings and members. Events of the service keep the data
 * up to date.
 */
export class ChatSession {
  readonly type: ConversationType
  /** Id of the other account, or of the team. */
  readonly target: string
  readonly pinned: PinnedMessages
  team: Team | undefined
  readonly members = new Map<string, TeamMember>()
  hasMoreMembers: boolean
  /** A message that another page has asked the chat to scroll to. */
  scrollTarget: MessageRef | undefined
  readonly #im
  #nextToken = ''
  #fetching: Promise<void> | undefined
  readonly #requested = new Set<string>()
  readonly #toRequest: string[] = []
  readonly #stopFunctions: (() => void)[] = []

  constructor(
    im: Pick<Im, 'account' | 'call' | 'follow'>,
    readonly conversationId: ConversationId,
  ) {
    const { type, target } = readConversationId(conversationId)
    this.type = type || P2P
    this.target = target
    this.hasMoreMembers = type === TEAM
    this.#im = im
    this.pinned = new PinnedMessages(im, conversationId)
    makeAutoObservable(this, { pinned: false, scrollTarget: observableRef, team: observableRef, members: observableShallow })
    this.#stopFunctions.push(this.pinned.follow(), im.follow({ onDataSync: () => void this.load() }))
    if (type === TEAM) this.followTeam()
  }

  /** Name of the other account, or of the team. */
  get title(): string {
    const name = this.type === TEAM ? this.team?.name : people.user(this.target) && this.nameOf(this.target)
    // Without a connection, the name is taken from the conversation list.
    return name ?? (conversationList.rows.get(this.conversationId)?.name || this.target)
  }

  get sortedMembers(): TeamMember[] {
    return [...this.members.values()].sort(compareMembers)
  }

  get managers(): TeamMember[] {
    return this.sortedMembers.filter(({ memberRole }) => memberRole === MemberRole.manager)
  }

  /** This account's own membership, once it is loaded. */
  get me(): TeamMember | undefined {
    return this.members.get(this.#im.account)
  }

  get myRole(): MemberRole {
    return this.me?.memberRole ?? MemberRole.normal
  }

  get isOwner(): boolean {
    return this.myRole === MemberRole.owner
  }

  get isOwnerOrManager(): boolean {
    return this.myRole !== MemberRole.normal
  }

  may(right: TeamRight): boolean {
    return this.team !== undefined && hasTeamRight(right, this.team, this.myRole)
  }

  mayRemove(member: TeamMember): boolean {
    return mayKick(this.myRole, member.memberRole)
  }

  /** Why this account cannot write here: the team is banned, the account is muted, or the chat only contains system notices. */
  get silencedBy(): 'ban' | 'mute' | 'notices' | undefined {
    if (this.type === P2P && this.target === serviceAccounts.system) return 'notices'
    if (!this.team) return undefined
    const { isTeamEffective, chatBannedMode } = this.team
    if (!isTeamEffective) return 'ban'
    const mutesMe = chatBannedMode === 2 || (chatBannedMode === 1 && this.me?.memberRole === MemberRole.normal)
    return mutesMe || this.me?.chatBanned ? 'mute' : undefined
  }

  get isDiscussionGroup(): boolean {
    return this.team !== undefined && isDiscussionGroup(this.team)
  }

  get memberRights(): ReturnType<typeof readMemberRights> {
    return readMemberRights(this.team?.serverExtension)
  }

  /** Returns whether an account's page can be opened from this chat. Some teams do not let their members contact each other. */
  mayOpenUser(accountId: string): boolean {
    return accountId === this.#im.account || this.isOwnerOrManager || this.memberRights.addFriends
  }

  /** True in teams, where members can be mentioned, and in chats with a person if there are AI users to mention. */
  get mayMention(): boolean {
    return this.type === TEAM || (aiUsers.mentionable.length > 0 && !isAiAccount(this.target))
  }

  /** True in chats with AI users, which only read text. */
  get isTextOnly(): boolean {
    return isAiAccount(this.target)
  }

  /** Returns the alias, else the name in the team, else the nickname. Loads members that are missing. */
  nameOf(accountId: string): string {
    if (this.members.size > 0 && this.hasMoreMembers && !this.members.has(accountId)) this.requestMember(accountId)
    return people.friends.get(accountId)?.alias.trim() || this.members.get(accountId)?.teamNick.trim() || people.nameOf(accountId)
  }

  /** Returns the name that other members see, without the alias. */
  publicNameOf(accountId: string): string {
    return this.members.get(accountId)?.teamNick.trim() || people.publicNameOf(accountId)
  }

  /** Makes the open chat scroll to a message. The chat then resets the target to `undefined`. */
  setScrollTarget(message: MessageRef | undefined): void {
    this.scrollTarget = message
  }

  /** Loads the pinned messages, and for a team also its settings, the first members, and this account's own membership. */
  async load(): Promise<void> {
    void this.pinned.load()
    if (this.type !== TEAM) return
    await this.#fetching
    // Allows new requests for members, because earlier ones may have failed without a connection.
    this.#requested.clear()
    this.#nextToken = ''
    this.hasMoreMembers = true
    const { code, data } = await this.#im.call('getTeamInfo', { teamId: this.target })
    if (succeeded(code) && data) runInAction(() => (this.team = data))
    await this.fetchMembers(this.members.size > firstPageSize ? largestPageSize : firstPageSize)
    if (!this.me) this.requestMember(this.#im.account)
  }

  /** Loads the next page of members. If one is already loading, waits for that one. */
  fetchMembers(limit = largestPageSize): Promise<void> {
    if (!this.hasMoreMembers || this.type !== TEAM) return Promise.resolve()
    this.#fetching ??= this.fetchPage(limit).finally(() => {
      this.#fetching = undefined
    })
    return this.#fetching
  }

  private async fetchPage(limit: number): Promise<void> {
    const nextToken = this.#nextToken
    const known = [...this.members.keys()]
    const { code, data } = await this.#im.call('getTeamMemberList', { teamId: this.target, roleQueryType: 0, nextToken, limit })
    if (!succeeded(code) || !data) return
    this.#nextToken = data.nextToken
    runInAction(() => {
      this.hasMoreMembers = !data.finished
      // This page has all members. Those who are not on it have left while the device was offline.
      if (!nextToken && data.finished) for (const accountId of known) this.members.delete(accountId)
      this.keep(data.memberList)
    })
  }

  /** Loads all pages of members, until a request fails. */
  async fetchAllMembers(): Promise<void> {
    for (let known = -1; this.hasMoreMembers && this.members.size > known; ) {
      known = this.members.size
      await this.fetchMembers()
    }
  }

  dispose(): void {
    for (const end of this.#stopFunctions.splice(0)) end()
  }

  /** Loads a member, unless it was requested before. Calls at the same moment share a request. */
  private requestMember(accountId: string): void {
    if (this.#requested.has(accountId)) return
    this.#requested.add(accountId)
    if (this.#toRequest.length === 0) queueMicrotask(() => void this.fetchMissing())
    this.#toRequest.push(accountId)
  }

  private async fetchMissing(): Promise<void> {
    const { code, data } = await this.#im.call('getTeamMemberListByIds', { teamId: this.target, accountIds: this.#toRequest.splice(0) })
    if (succeeded(code) && data) runInAction(() => this.keep(data))
  }

  private followTeam(): void {
    const { target } = this
    const im = this.#im
    const updateTeam = ({ team }: { team: Team }) => {
      if (team.teamId === target) runInAction(() => (this.team = team))
    }
    const updateMembers = ({ members }: { members: TeamMember[] }) => runInAction(() => this.keep(members))
    const removeMembers = ({ members }: { members: TeamMember[] }) =>
      runInAction(() => {
        for (const { teamId, accountId } of members) if (teamId === target) this.members.delete(accountId)
      })
    this.#stopFunctions.push(
      im.follow({
        onTeamInfoUpdated: updateTeam,
        onTeamDismissed: updateTeam,
        onTeamLeft: updateTeam,
        onTeamMemberJoined: updateMembers,
        onTeamMemberInfoUpdated: updateMembers,
        onTeamMemberLeft: removeMembers,
        onTeamMemberKicked: removeMembers,
      }),
    )
  }

  private keep(members: readonly TeamMember[]): void {
    for (const member of members) if (member.teamId === this.target) this.members.set(member.accountId, member)
  }
}
