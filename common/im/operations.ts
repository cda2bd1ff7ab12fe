import type { AiBot } from '../ai.ts'
import type { Call, CallEnd, CallSignal, CallType, FromForwarder, IceServer, ToForwarder } from '../calls.ts'
import type { Asset } from '../ledger.ts'
import type { SpiritPair } from '../spirit/records.ts'
import type { Language } from '../text.ts'
import type {
  ApplicationStatus,
  Collection,
  Conversation,
  ConversationId,
  CustomAttachment,
  CustomNotification,
  DndConfig,
  Friend,
  FriendApplication,
  JoinActionStatus,
  JoinActionType,
  MemberRole,
  MessageRef,
  OutgoingMessage,
  P2PReceipt,
  PinnedMessage,
  SentMessage,
  Team,
  TeamJoinAction,
  TeamMember,
  TeamReceipt,
  User,
  UserStatus,
} from './records.ts'

/**
 * Everything that a device can ask of the chat service over its socket.
 * The acting account is the socket's own, whatever an argument says.
 */
export interface ImOperations {
  /**
   * Asked again over the same socket when the person changes the language, in which refusals are answered.
   * A device that `unpacks` gets long texts as binary frames, packed by "deflate".
   */
  login(args: { accountId: string; imToken: string; lastSeq?: number; language?: Language; unpacks?: boolean }): LoginAnswer
  logout(): void
  /** A device that woke up asks whether its socket still lives. */
  ping(): void

  getConversationList(args: { offset: number; limit: number }): { conversations: Conversation[]; offset: number; finished: boolean }
  getConversation(args: { conversationId: ConversationId }): Conversation
  deleteConversation(args: { conversationId: ConversationId; clearMessage: boolean }): void
  /** Of all chats, for this account alone. */
  clearHistory(): void
  stickTopConversation(args: { conversationId: ConversationId; stickTop: boolean }): void
  setPeerMessageMute(args: { accountId: string; mute: boolean }): void
  getTotalUnreadCount(): number
  clearUnreadCountByIds(args: { conversationIds: ConversationId[] }): void
  /** The current conversation gathers no unread count; "" on leaving. */
  setCurrentConversation(args: { conversationId: ConversationId }): void

  /**
   * The same client id sent again answers with the message that was stored the first time.
   * The reply carries the `seq` of the message's `onReceiveMessages`, which this device does not get. Only the
   * first message of a conversation has none: there the event comes as well, after `onConversationCreated`.
   * Files are named by their own address, see `readOwnFile`.
   * What the content filter keeps back stays with its sender: the reply has the code `contentFilter` and the message.
   * `after`: the client id of the own message that was written before. Unless that is stored, this one is not either.
   */
  sendMessage(args: { message: OutgoingMessage; after?: string }): SentMessage
  revokeMessage(args: { message: MessageRef; postscript?: string }): void
  /** Own view only. */
  deleteMessages(args: { messages: MessageRef[] }): void
  /**
   * Oldest first, revoked ones included (see `revokeAccountId`). With fewer messages than asked for it is the last page,
   * unless it has become too long (see `imLimits.pageBytes`).
   */
  getMessagePage(args: MessagePageQuery): SentMessage[]
  /**
   * In this order, without those that are gone or revoked. Once the answer has become too long, those after its last one
   * have to be asked for again.
   */
  getMessagesByRefs(args: { refs: MessageRef[] }): SentMessage[]
  /** Newest first, a page at a time, which may have become too long as well; what follows is earlier than the last one. */
  searchMessages(args: MessageSearch): SentMessage[]
  /** Those of one chat become one history. Answers what a message carries that shows it; how it begins is told in this language. */
  mergeMessages(args: { messages: MessageRef[]; language: Language }): CustomAttachment
  getPinnedMessageList(args: { conversationId: ConversationId }): PinnedMessage[]
  pinMessage(args: { message: MessageRef }): void
  unpinMessage(args: { message: MessageRef }): void
  getP2PMessageReceipt(args: { conversationId: ConversationId }): P2PReceipt
  sendP2PMessageReceipt(args: { message: MessageRef }): void
  sendTeamMessageReceipts(args: { messages: MessageRef[] }): void
  getTeamReceiptDetail(args: { message: MessageRef }): TeamReceipt
  sendCustomNotification(args: { conversationId: ConversationId; typing: boolean }): void

  /** What is there already is answered as it stands. With `collectionsFull`, nothing was added. */
  addCollection(args: Omit<Collection, 'collectionId' | 'createTime'>): Collection
  /**
   * Newest first, without a type all favourites. What follows is earlier than the anchor; `totalCount` counts from there
   * on, this page included. A page may be shorter than asked for (see `imLimits.pageBytes`).
   */
  getCollectionListExByOption(args: { collectionType?: number; anchorCollection?: Pick<Collection, 'collectionId'>; limit: number }): {
    totalCount: number
    collectionList: Collection[]
  }
  removeCollections(args: { collections: Pick<Collection, 'collectionId'>[] }): void

  getUserList(args: { accountIds: string[] }): User[]
  updateSelfUserProfile(args: Partial<Omit<User, 'accountId' | 'createTime' | 'updateTime'>>): void
  getFriendList(): Friend[]
  checkFriend(args: { accountIds: string[] }): Record<string, boolean>
  deleteFriend(args: { accountId: string; deleteAlias: boolean }): void
  setFriendInfo(args: { accountId: string; alias?: string; serverExtension?: string }): void
  getBlockList(): string[]
  addUserToBlockList(args: { accountId: string }): void
  removeUserFromBlockList(args: { accountId: string }): void
  getAddApplicationList(args: { offset: number; limit: number; status?: ApplicationStatus }): FriendApplication[]
  getAddApplicationUnreadCount(): number
  setAddApplicationRead(): void
  clearAllAddApplication(): void
  acceptAddApplication(args: { applicantAccountId: string }): void
  rejectAddApplication(args: { applicantAccountId: string; postscript: string }): void

  /** Answers the accounts that could not be subscribed. */
  subscribeUserStatus(args: { accountIds: string[]; duration: number; immediateSync: boolean }): string[]
  unsubscribeUserStatus(args: { accountIds: string[] }): void

  getTeamInfo(args: { teamId: string }): Team
  getTeamInfoByIds(args: { teamIds: string[] }): Team[]
  getJoinedTeamList(): Team[]
  getTeamMemberList(args: { teamId: string; roleQueryType: 0 | 1 | 2; onlyChatBanned?: boolean; nextToken: string; limit: number }): {
    finished: boolean
    nextToken: string
    memberList: TeamMember[]
  }
  getTeamMemberListByIds(args: { teamId: string; accountIds: string[] }): TeamMember[]
  updateTeamInfo(
    args: { teamId: string } & Partial<
      Pick<Team, 'name' | 'avatar' | 'intro' | 'serverExtension' | 'joinMode' | 'agreeMode' | 'inviteMode' | 'updateInfoMode' | 'updateExtensionMode'>
    >,
  ): void
  inviteMember(args: { teamId: string; accountIds: string[]; postscript: string }): void
  kickMember(args: { teamId: string; accountIds: string[] }): void
  leaveTeam(args: { teamId: string }): void
  dismissTeam(args: { teamId: string }): void
  transferTeamOwner(args: { teamId: string; accountId: string; leave: boolean }): void
  updateTeamMemberRole(args: { teamId: string; accountIds: string[]; memberRole: Exclude<MemberRole, typeof MemberRole.owner> }): void
  updateTeamMemberNick(args: { teamId: string; accountId: string; nick: string }): void
  setTeamChatBannedMode(args: { teamId: string; mode: 0 | 1 }): void
  getTeamMessageMuteMode(args: { teamId: string }): 0 | 1 | 2
  setTeamMessageMuteMode(args: { teamId: string; mode: 0 | 1 | 2 }): void
  applyJoinTeam(args: { teamId: string; postscript: string }): Team
  getTeamJoinActionInfoList(args: { types: JoinActionType[]; offset: number; limit: number; status?: JoinActionStatus }): {
    infos: TeamJoinAction[]
    offset: number
    finished: boolean
  }
  clearAllTeamJoinActionInfo(): void
  acceptInvitation(args: { serverId: string }): void
  rejectInvitation(args: { serverId: string; postscript: string }): void
  acceptJoinApplication(args: { serverId: string }): void
  rejectJoinApplication(args: { serverId: string; postscript: string }): void

  /** People for whom a model speaks; nobody, where the service has none. */
  getAIUserList(): User[]
  getUserAIBotList(args: { pageToken?: string; limit: number }): { bots: AiBot[]; hasMore: boolean; nextToken: string }
  /** Begins a conversation with an AI user. One in which nothing was said yet is given again. */
  addUserAIBot(args: { accountId: string }): AiBot
  /** The answer comes as `onAIProxyResponse`, also when there is none. */
  proxyAIModelCall(args: AiCall): void
  /** For who has asked. What was answered until now stays. */
  stopAIStreamMessage(args: { message: MessageRef }): void
  /** Another answer to the same question, for who has asked it. */
  regenAIMessage(args: { message: MessageRef }): void

  /**
   * Makes the phones of the called ring. With a team, its members are called together. Whoever is busy or takes no calls
   * is among the members as one who has left; the same id asked again answers with the same call. `device` is a name that
   * the app gives itself: a call belongs to one device of an account.
   */
  callInvite(args: { callId: string; device: string; callType: CallType; accountIds: string[]; teamId?: string }): Call
  /** The first device has the call. */
  callAccept(args: { callId: string; device: string }): Call
  /** Cancels, refuses or leaves. What goes on at another device stays as it is. */
  callHangup(args: { callId: string; device: string }): void
  /** For a device that comes back, or has just been opened: the call that the account is in, or is rung for. */
  getCall(): Call | null
  /** The device that had the call has it again, over another connection. */
  callResume(args: { callId: string; device: string }): Call
  /** What is really on. */
  callMedia(args: { callId: string; microphone: boolean; camera: boolean }): void
  callSignal(args: { callId: string; to: string; signal: CallSignal }): void
  /** The browsers do not find each other, or the forwarder of this name does not answer: the call gets another one. */
  callForward(args: { callId: string; insteadOf?: string }): void
  callForwarder(args: { callId: string; message: ToForwarder }): void
  /** Good for some hours. */
  getIceServers(): IceServer[]

  getDndConfig(): DndConfig
  setDndConfig(args: Partial<DndConfig>): void

  /** Ties a browser's push subscription to this server. */
  getPushKey(): string
  /** From now on, this device is told of new messages also while the app is closed. `utcOffset`: minutes ahead of UTC; `rings`: for calls, too. */
  registerPush(args: { endpoint: string; p256dh: string; auth: string; language: Language; utcOffset: number; rings?: boolean }): void
  /** While the app is out of sight, messages are pushed, although the socket may still be there. */
  setHidden(args: { isHidden: boolean }): void
}

export interface AiCall {
  accountId: string
  requestId: string
  content: { msg: string; type: 0 }
  /** By the names that stand in the AI user's instructions. */
  promptVariables?: Record<string, string>
  modelConfigParams?: { temperature?: number }
}

export interface LoginAnswer {
  /** The newest number that the service has given; the account's events after `lastSeq` follow this answer. */
  seq: number
  /** The event log no longer reaches back to `lastSeq`: everything is loaded anew. */
  fullReload: boolean
  serverTime: number
}

export interface MessagePageQuery {
  conversationId: ConversationId
  /** Messages older or newer than this time, or around it with those of this time; none: from the newest back. */
  anchorTime?: number
  direction: 'older' | 'newer' | 'around'
  limit: number
}

/** Whatever is named has to fit. What was taken back is not found, and remarks only when their type is named. */
export interface MessageSearch {
  conversationId: ConversationId
  text?: string
  types?: number[]
  senderId?: string
  /** Of both, the messages of that very moment are found too. */
  from?: number
  to?: number
}

/** What the service tells a connected device. Those with a number are in the account's event log. */
export interface ImEvents {
  /**
   * One conversation a batch, in order. `unreadCount` is the conversation's count after them: the app renews
   * last message, order and count of the conversation from this event, and no `onConversationChanged` follows.
   * An own message comes too, from this account's other devices.
   */
  onReceiveMessages: { messages: SentMessage[]; unreadCount: number }
  onMessageModified: { message: SentMessage }
  /** `unreadCount`: what is left in this chat. */
  onMessageRevoked: { ref: MessageRef; revokeAccountId: string; unreadCount?: number }
  onMessagesDeleted: { refs: MessageRef[] }
  onMessagePin: { state: 0 | 1 | 2; pin: PinnedMessage }
  onP2PReceipts: { receipts: P2PReceipt[] }
  onTeamReceipts: { receipts: TeamReceipt[] }
  onCustomNotifications: { notifications: CustomNotification[] }
  onCollectionAdded: { collection: Collection }
  onCollectionsRemoved: { collectionIds: string[] }

  onConversationCreated: { conversation: Conversation }
  onConversationChanged: { conversations: Conversation[] }
  onConversationDeleted: { conversationIds: ConversationId[] }

  onFriendAdded: { friend: Friend }
  onFriendInfoChanged: { friend: Friend }
  onFriendDeleted: { accountId: string; deletionType: 1 | 2 }
  onFriendAddApplication: { application: FriendApplication }
  onFriendAddRejected: { application: FriendApplication }
  /** One of the account's own devices has read or cleared its list of friend requests. */
  onAddApplicationsSeen: Record<string, never>
  onReceiveTeamJoinActionInfo: { action: TeamJoinAction }
  onBlockListAdded: { user: User }
  onBlockListRemoved: { accountId: string }
  onUserProfileChanged: { users: User[] }
  onUserStatusChanged: { statuses: UserStatus[] }

  onTeamCreated: { team: Team }
  onTeamJoined: { team: Team }
  onTeamInfoUpdated: { team: Team }
  onTeamDismissed: { team: Team }
  onTeamLeft: { team: Team; wasKicked: boolean }
  onTeamMemberJoined: { members: TeamMember[] }
  onTeamMemberLeft: { members: TeamMember[] }
  onTeamMemberKicked: { members: TeamMember[] }
  onTeamMemberInfoUpdated: { members: TeamMember[] }

  /** To every device that rings, and to those that are in the call. */
  onCallChanged: { call: Call }
  /** It rings no longer here, or the call is over for this device. */
  onCallEnd: { callId: string; reason: CallEnd }
  onCallSignal: { callId: string; from: string; signal: CallSignal }
  onCallForwarder: { callId: string; message: FromForwarder }

  /** Somebody did something with what the account has posted or said in the circle, or it has read of it elsewhere. */
  onCircleNotices: Record<string, never>

  /** The friend, or the account itself elsewhere, has written, or done something with the spirit. Who was away asks. */
  onSpiritPairChanged: { pair: SpiritPair }

  /** The account has more or less Pevo or experience; a device that was away asks. */
  onBalanceChanged: { asset: Asset; balance: number }

  /** The account has chosen anew what others may do, or how it is notified. Who shows it asks; so does a device that was away. */
  onSettingsChanged: Record<string, never>

  onAIUsersChanged: { users: User[] }
  /** Only to the device that has asked. */
  onAIProxyResponse: { code: number; requestId: string; msg: string }

  onKickedOffline: { reason: string }
  /** Sent after the events that a login had missed. */
  onDataSync: { type: 'main'; state: 'completed' }
}

export type ImOperation = keyof ImOperations
export type ImArgs<Op extends ImOperation> = Parameters<ImOperations[Op]>[0]
export type ImData<Op extends ImOperation> = ReturnType<ImOperations[Op]>
export type ImEvent = keyof ImEvents

/** Frames of the socket. */
export interface ImRequest {
  id: number
  op: ImOperation
  args?: unknown
}
export interface ImReply {
  id: number
  code: number
  /**
   * Number of an event that this device does not get, since the reply says the same. Replies and events with
   * a `seq` arrive in its order: the last one seen, of either, is the `lastSeq` of the next login.
   */
  seq?: number
  data?: unknown
  errorDetails?: string
}
export interface ImEventFrame {
  /** Grows from event to event, with gaps. Live-only events have none. */
  seq?: number
  event: ImEvent
  data: unknown
}
