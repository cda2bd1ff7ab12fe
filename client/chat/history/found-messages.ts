import { succeeded } from '#common/im/codes.ts'
import { sameMessage } from '#common/im/ids.ts'
import { imLimits } from '#common/im/limits.ts'
import type { MessageSearch } from '#common/im/operations.ts'
import type { MessageRef } from '#common/im/records.ts'
import { failureText } from '#im/failure-text.ts'
import type { Im, Message } from '#im/sdk/types.ts'
import { PagedList } from '#ui/paged-list.tsx'

/** What a search finds in a chat, the newest first, and further back the further somebody looks. */
export class FoundMessages {
  readonly list: PagedList<Message>
  /** The service was away: what the device has may not be all. */
  #isPartial = false
  readonly #stop

  /** `search` is read anew for each page; `isWanted` chooses among what it finds. */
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
