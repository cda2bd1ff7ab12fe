/**
 * What the servers on one database tell each other. Each module adds its own:
 * `declare module '#server/core/others.ts' { interface News { voteEnded: { id: number } } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: modules add their news to it
export interface News {}

/** The other servers on the same database. Some news may get lost: what still matters later belongs into a table. */
export interface Others {
  /** That of this server. */
  readonly ownName: string
  tell<Name extends keyof News>(name: Name, news: News[Name]): void
  /** `from` names the server that tells it. */
  on<Name extends keyof News>(name: Name, listener: (news: News[Name], from: string) => void): void
}

/** The embedded database belongs to one server. */
export const noOthers: Others = { ownName: 'alone', tell() {}, on() {} }
