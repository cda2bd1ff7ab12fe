import { succeeded } from '#common/im/codes.ts'
import { sameMessage } from '#common/im/ids.ts'
import { imLimits } from '#common/im/limits.ts'
import type { MessageSearch } from '#common/im/operations.ts'
import type { MessageRef } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { PagedList } from '#ui/paged-list.tsx'

/** The messages of a chat that a search finds, newest first. Older ones load while the user scrolls. */
export class FoundMessages {
  readonly list: PagedList<Message>
  /** The last search was made offline, and may have missed messages. It is repeated after a reconnect. */
  #isPartial = false
  readonly #stop

  /** `search` is called again for each page. `isWanted` filters the results. */
  constructor(
    im: Pick<Im, 'searchMessages' | 'follow' | 'status'>,
    search: () => MessageSearch,
    isWanted: (message: Message) => boolean = () => true,
  ) {
    this.list = new PagedList(async after => {
      const { to, ...wanted } = search()
      this.#isPartial = im.status !== 'logined'
      const answer = await im.searchMessages({ ...wanted, to: after === undefined ? to : Number(after) - 1 })
      if (!succeeded(answer.code) || !answer.data) throw new Error(failureText(answer))
      const isFull = answer.data.length >= imLimits.page
      return { list: answer.data.filter(isWanted), next: isFull ? String(answer.data.at(-1)?.createTime) : undefined }
    })
    const drop = (refs: readonly MessageRef[]) => this.list.replace(this.list.items.filter(message => !refs.some(ref => sameMessage(ref, message))))
    this.#stop = im.follow({
      onMessagesDeleted: ({ refs }) => drop(refs),
      onMessageRevoked: ({ ref }) => drop([ref]),
      onDataSync: () => this.#isPartial && void this.list.refresh(),
    })
  }

  dispose(): void {
    this.#stop()
  }
}
