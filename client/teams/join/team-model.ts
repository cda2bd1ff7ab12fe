import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { openTeamChat } from '#client/chat/page/pages.ts'
import { ImCode, succeeded } from '#common/im/codes.ts'
import type { Team } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import { people } from '#im/people/people.ts'
import { im } from '#im/sdk/im.ts'
import type { Im } from '#im/sdk/types.ts'
import { showAppToast } from '#ui/toast.tsx'
import { t } from './join-texts.ts'

/** The profile of a team, which anybody can see, and from which people can apply to join. */
export class TeamModel {
  team: Team | undefined
  /** Error message if the team could not be loaded. People can still apply to join. */
  problem = ''
  private ownerNick = ''
  readonly #service
  readonly #stop

  constructor(
    readonly teamId: string,
    service: Pick<Im, 'call' | 'follow'> = im,
  ) {
    this.#service = service
    makeAutoObservable(this, { team: observableRef })
    // Updates the team when the person joins it, or is removed from it, while the page is open.
    const renew = ({ team }: { team: Team }) => {
      if (team.teamId === teamId) this.keep(team)
    }
    this.#stop = service.follow({
      onTeamJoined: renew,
      onTeamInfoUpdated: renew,
      onTeamLeft: renew,
      onTeamDismissed: renew,
      onDataSync: () => void this.load(),
    })
    void this.load()
  }

  /** The owner's nickname in the team, or their usual name. */
  get ownerName(): string {
    return this.team ? this.ownerNick || people.nameOf(this.team.ownerAccountId) : ''
  }

  async load(): Promise<void> {
    const { teamId } = this
    const found = await this.#service.call('getTeamInfo', { teamId })
    if (!succeeded(found.code) || !found.data) return this.fail(failureText(found, t.notFound))
    this.keep(found.data)
    const { data } = await this.#service.call('getTeamMemberListByIds', { teamId, accountIds: [found.data.ownerAccountId] })
    runInAction(() => {
      this.ownerNick = data?.[0]?.teamNick ?? ''
    })
  }

  /** Applies to join the team. Opens its chat if the person is already a member, or needs no approval. */
  async apply(): Promise<void> {
    const result = await this.#service.call('applyJoinTeam', { teamId: this.teamId, postscript: '' })
    const isIn = succeeded(result.code) ? result.data?.joinMode === 0 : result.code === ImCode.alreadyMember
    if (isIn) openTeamChat(this.teamId)
    else showAppToast(succeeded(result.code) ? t.applied : failureText(result, t.notApplied))
  }

  dispose(): void {
    this.#stop()
  }

  private keep(team: Team): void {
    this.team = team
    this.problem = ''
  }

  private fail(problem: string): void {
    this.problem = problem
  }
}
