import { makeAutoObservable, observableRef, reaction, runInAction } from 'mobx'
import { tagsToCharacters } from '#client/chat/emoji/emoji-table.ts'
import type { ChatActions, Mentions, Written } from '#client/chat/page/chat-actions.ts'
import { readMentions } from '#client/chat/rich-text/mentions.ts'
import { imLimits } from '#common/im/limits.ts'
import { TEAM } from '#common/im/records.ts'
import { unsentTexts } from '#im/conversations/unsent-texts.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'
import { type Edited, followEdit, fromMessage, insertMention, outsideMentions, toMessage } from './mention-edits.ts'

const t = texts({
  empty: ['不支持发送空消息', 'Not support empty message'],
  tooLong: [(most: number) => `消息最多${most}字，请分开发送`, most => `A message has at most ${most} characters. Please send it in parts`],
})

export type Panel = 'none' | 'emoji' | 'more'
export const longestTitle = 20

/** What is being written in one chat. Nothing typed is lost: it is a draft until it stands in the chat. */
export class InputModel {
  text: string
  title = ''
  mentions: Mentions = {}
  panel: Panel = 'none'
  cursor: number
  /** The text that the mentions belong to; behind while a Chinese word is being put together. */
  private settled: string
  private readonly ends: (() => void)[]

  constructor(
    private readonly chat: ChatActions,
    private readonly kept: Pick<typeof unsentTexts, 'of' | 'mentionsOf' | 'keep'> = unsentTexts,
  ) {
    this.text = tagsToCharacters(kept.of(chat.conversationId))
    this.mentions = readMentions(kept.mentionsOf(chat.conversationId))
    this.settled = this.text
    this.cursor = this.text.length
    makeAutoObservable<InputModel, 'chat' | 'kept' | 'settled' | 'ends'>(this, {
      mentions: observableRef,
      chat: false,
      kept: false,
      settled: false,
      ends: false,
    })
    this.ends = [
      reaction(
        () => chat.rewritten,
        written => written && this.putBack(written),
      ),
      reaction(
        () => chat.addressed,
        person => person && this.mention(person.account, person.name),
      ),
    ]
  }

  get isEmpty(): boolean {
    return this.text === '' && this.title === ''
  }

  /** The field's text changed under somebody's hands. True when an "@" asks whom it means. */
  type(text: string, cursor: number, composing = false): boolean {
    if (composing) {
      this.text = text
      this.cursor = cursor
      return false
    }
    const isAt = this.chat.type === TEAM && text.length > this.settled.length && text[cursor - 1] === '@'
    const edited = followEdit(this.settled, this.mentions, text, cursor)
    const before = tagsToCharacters(edited.text.slice(0, edited.cursor))
    const whole = tagsToCharacters(edited.text)
    // A tag that was written out becomes its emoji, which is one more edit.
    if (whole === edited.text) this.take(edited)
    else this.take(followEdit(edited.text, edited.mentions, whole, before.length))
    return isAt
  }

  /** Where the next emoji goes. Answers where the cursor may really stand. */
  select(start: number, end: number): number {
    this.cursor = start === end ? outsideMentions(this.mentions, start) : end
    return this.cursor
  }

  setTitle(title: string): void {
    this.title = title.slice(0, longestTitle)
    this.keep()
  }

  insert(characters: string): void {
    const { text, cursor } = this
    this.type(text.slice(0, cursor) + characters + text.slice(cursor), cursor + characters.length)
  }

  mention(account: string, name: string): void {
    this.take(insertMention(this, account, name))
  }

  /** What the delete key does: an emoji goes as a whole. */
  deleteBack(): void {
    const before = this.text.slice(0, this.cursor)
    const last = [...new Intl.Segmenter().segment(before)].at(-1)
    if (last) this.type(before.slice(0, last.index) + this.text.slice(this.cursor), last.index)
  }

  open(panel: Panel): void {
    this.panel = panel
  }

  async send(): Promise<void> {
    const written: Written = { text: this.text, title: this.title, mentions: this.mentions }
    const { text, mentions } = toMessage(this.text, this.mentions)
    const title = this.title.trim()
    if (!text && !title) return showAppToast(t.empty)
    if (text.length > imLimits.textLength) return showAppToast(t.tooLong(imLimits.textLength))
    this.clear()
    let isListed = false
    try {
      isListed = await this.chat.sendText(text, { title: title || undefined, mentions })
    } finally {
      if (!isListed) this.putBack(written)
    }
  }

  dispose(): void {
    for (const end of this.ends) end()
    this.keep()
    this.chat.setTyping(false)
  }

  private clear(): void {
    this.title = ''
    this.take({ text: '', cursor: 0, mentions: {} })
  }

  /** What was written meanwhile stays behind it. */
  private putBack({ text, title, mentions = {} }: Written): void {
    const old = fromMessage(text, mentions)
    runInAction(() => {
      this.title = title || this.title
      this.take(this.text ? { ...old, text: `${old.text}\n${this.text}` } : old)
    })
  }

  private take({ text, cursor, mentions }: Edited): void {
    this.text = text
    this.settled = text
    this.cursor = cursor
    this.mentions = mentions
    this.keep()
  }

  private keep(): void {
    // Behind a title the names would stand elsewhere.
    this.kept.keep(this.chat.conversationId, [this.title, this.text].filter(Boolean).join('\n'), this.title ? {} : this.mentions)
    this.chat.setTyping(!this.isEmpty)
  }
}
