import { makeAutoObservable, observableShallow } from 'mobx'
import { ReplyCode } from '#common/reply.ts'
import { session } from '#im/session.ts'
import type { BackendResult } from '#net/backend.ts'
import { log } from '#platform/log.ts'

/** The latest known version of objects that many people change, such as votes. A late reply never replaces a newer version. */
export class Snapshots<Of extends { id: string; version: number }> {
  readonly all = new Map<string, Of>()
  readonly #tag: string

  constructor(tag: string) {
    this.#tag = tag
    makeAutoObservable(this, { all: observableShallow })
    session.onReset(() => this.forget())
  }

  /** Keeps the data of a reply. Returns the reason if the request has failed. */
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
