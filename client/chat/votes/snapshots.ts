import { makeAutoObservable, observableShallow } from 'mobx'
import { ReplyCode } from '#common/reply.ts'
import { session } from '#im/session.ts'
import type { BackendResult } from '#net/backend.ts'
import { log } from '#platform/log.ts'

/** What the server said last of each thing that many people change: an answer that comes late replaces nothing newer. */
export class Snapshots<Of extends { id: string; version: number }> {
  readonly all = new Map<string, Of>()
  readonly #tag: string

  constructor(tag: string) {
    this.#tag = tag
    makeAutoObservable(this, { all: observableShallow })
    session.onReset(() => this.forget())
  }

  /** Keeps what a good answer brings; says what went wrong with any other. */
  take({ code, message, data }: BackendResult<Of>, failed: string): string | undefined {
    if (code !== ReplyCode.ok || !data) return message || failed
    this.keep(data)
    return undefined
  }

  keep(snapshot: Of): void {
    const { id, version } = snapshot
    const known = this.all.get(id)?.version ?? 0
    if (version < known) log(`${this.#tag} 丢弃旧快照 id=${id} version=${version} < ${known}`)
    else {
      this.all.set(id, snapshot)
      log(`${this.#tag} 快照已更新 id=${id} version=${version}`)
    }
  }

  private forget(): void {
    this.all.clear()
  }
}
