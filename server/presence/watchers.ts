/** Which accounts watch whose online status. Kept only while the watching account is connected. */
export class Watchers {
  private readonly byWatched = new Map<string, Set<string>>()
  private readonly byWatcher = new Map<string, Set<string>>()

  of(accountId: string): ReadonlySet<string> {
    return this.byWatched.get(accountId) ?? nobody
  }

  countOf(watcher: string): number {
    return this.byWatcher.get(watcher)?.size ?? 0
  }

  add(watcher: string, accountId: string): void {
    put(this.byWatched, accountId, watcher)
    put(this.byWatcher, watcher, accountId)
  }

  remove(watcher: string, accountId: string): void {
    removeFrom(this.byWatched, accountId, watcher)
    removeFrom(this.byWatcher, watcher, accountId)
  }

  forget(watcher: string): void {
    for (const accountId of this.byWatcher.get(watcher) ?? nobody) removeFrom(this.byWatched, accountId, watcher)
    this.byWatcher.delete(watcher)
  }
}

const nobody: ReadonlySet<string> = new Set()

function put(map: Map<string, Set<string>>, key: string, value: string): void {
  const values = map.get(key)
  if (values) values.add(value)
  else map.set(key, new Set([value]))
}

function removeFrom(map: Map<string, Set<string>>, key: string, value: string): void {
  const values = map.get(key)
  values?.delete(value)
  if (values?.size === 0) map.delete(key)
}
