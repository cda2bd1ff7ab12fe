import { makeAutoObservable, runInAction } from 'mobx'
import { Snapshots } from '#client/chat/votes/snapshots.ts'
import { ReplyCode } from '#common/reply.ts'
import type { Solitaire } from '#common/solitaires.ts'
import { ask } from '#net/backend.ts'
import { t } from './solitaires-texts.ts'

/** The sign-up lists (接龙) of all teams, and whether the user is on them. */
class Solitaires {
  readonly snapshots = new Snapshots<Solitaire>('[Solitaire]')
  readonly joining = new Set<string>()

  constructor() {
    makeAutoObservable(this, { snapshots: false })
  }

  async load(id: string): Promise<void> {
    const { code, data } = await ask('GET /api/solitaire/:id', { id })
    if (code === ReplyCode.ok && data) this.snapshots.keep(data)
  }

  /** Adds the user to a sign-up list. Returns an error message if this fails. */
  async join(id: string): Promise<string | undefined> {
    this.joining.add(id)
    const result = await ask('POST /api/solitaire/:id/join', { id })
    runInAction(() => this.joining.delete(id))
    return this.snapshots.take(result, t.notJoined)
  }
}
export const solitaires = new Solitaires()
