import { Camera, ChartPie, Folder, IdCard, Image, Languages, ListOrdered, Phone, Star, Type, Video } from 'lucide-react'
import type { ReactNode } from 'react'
import { callPerson } from '#client/calls/call-people.tsx'
import { translation } from '#client/chat/ai/translation.ts'
import { sendContactCard } from '#client/chat/cards/send-contact-card.ts'
import type { ChatActions } from '#client/chat/chat-actions.ts'
import { favouritesPage } from '#client/chat/collections/pages.ts'
import { forwardTo } from '#client/chat/forwarding/forwarding.tsx'
import { type FileOptions, sendFiles } from '#client/chat/messages/picked-files.ts'
import { newSolitairePage } from '#client/chat/solitaires/pages.ts'
import { newVotePage } from '#client/chat/votes/pages.ts'
import { pick } from '#client/media/picking.ts'
import { isPerson } from '#common/accounts.ts'
import { P2P, TEAM } from '#common/im/records.ts'
import type { ChatSession } from '#im/chat-cache/chat-session.ts'
import { aiUsers } from '#im/people/ai-users.ts'
import { youthMode } from '#im/youth-mode.ts'
import { choose } from '#ui/dialogs.tsx'
import { texts } from '#ui/language.ts'
import { openPage } from '#ui/navigation.tsx'

const t = texts({
  album: ['相册', 'Album'],
  camera: ['拍摄', 'Camera'],
  call: ['音视频通话', 'Call'],
  file: ['文件', 'File'],
  favourites: ['收藏夹', 'Favourites'],
  contactCard: ['电子名片', 'Contact card'],
  title: ['标题', 'Title'],
  vote: ['投票', 'Vote'],
  solitaire: ['接龙', 'List to join'],
  translate: ['翻译', 'Translate'],
  photo: ['拍照', 'Take photo'],
  video: ['摄像', 'Take video'],
})

interface MoreAction {
  id: string
  label: () => string
  icon: ReactNode
  /** Whether a chat offers this action. If missing, all chats offer it. */
  isFor?: (session: ChatSession) => boolean
  /** Returns false if the user cancelled. Then the panel stays open. */
  run: (chat: ChatActions) => Promise<boolean>
}

/** The actions behind the "+" of the input bar, in this order. */
const actions: readonly MoreAction[] = [
  { id: 'album', label: () => t.album, icon: <Image />, isFor: takesFiles, run: async chat => send(chat, await pick('chat')) },
  { id: 'camera', label: () => t.camera, icon: <Camera />, isFor: takesFiles, run: takePicture },
  { id: 'call', label: () => t.call, icon: <Phone />, isFor: takesCalls, run: ({ session }) => callPerson(session.target) },
  { id: 'file', label: () => t.file, icon: <Folder />, isFor: takesFiles, run: async chat => send(chat, await pick('chatFile'), { asFile: true }) },
  { id: 'contact_card', label: () => t.contactCard, icon: <IdCard />, run: sendContactCard },
  { id: 'favourites', label: () => t.favourites, icon: <Star />, run: sendFavourite },
  { id: 'solitaire', label: () => t.solitaire, icon: <ListOrdered />, isFor: isTeam, run: ({ session }) => openTeamPage(newSolitairePage, session) },
  { id: 'vote', label: () => t.vote, icon: <ChartPie />, isFor: isTeam, run: ({ session }) => openTeamPage(newVotePage, session) },
  { id: 'title', label: () => t.title, icon: <Type />, run: writeTitle },
  { id: 'translate', label: () => t.translate, icon: <Languages />, isFor: () => aiUsers.translator !== undefined, run: translate },
]

function takesFiles({ isTextOnly }: ChatSession): boolean {
  return !isTextOnly
}

function isTeam({ type }: ChatSession): boolean {
  return type === TEAM
}

function takesCalls({ type, target }: ChatSession): boolean {
  return !youthMode.isOn && type === P2P && isPerson(target)
}

async function openTeamPage(page: typeof newVotePage, { target: teamId }: ChatSession): Promise<boolean> {
  void openPage(page, { teamId })
  return true
}

async function translate(): Promise<boolean> {
  translation.open()
  return true
}

async function takePicture(chat: ChatActions): Promise<boolean> {
  const accept = await choose<'image/*' | 'video/*'>([
    { value: 'image/*', label: t.photo, icon: <Camera /> },
    { value: 'video/*', label: t.video, icon: <Video /> },
  ])
  return accept !== undefined && send(chat, await pick('chat', { accept, camera: true }))
}

async function sendFavourite(chat: ChatActions): Promise<boolean> {
  const picked = await openPage(favouritesPage, { isPicking: true })
  return picked !== undefined && forwardTo(chat, picked)
}

async function writeTitle({ input }: ChatActions): Promise<boolean> {
  input.showTitle(true)
  return true
}

function send(chat: ChatActions, files: readonly File[], options?: FileOptions): boolean {
  sendFiles(chat.sender, files, options)
  return files.length > 0
}

const onePage = 8

export function morePages(session: ChatSession): MoreAction[][] {
  const offered = actions.filter(({ isFor }) => isFor?.(session) ?? true)
  return Array.from({ length: Math.ceil(offered.length / onePage) }, (_, page) => offered.slice(page * onePage, (page + 1) * onePage))
}
