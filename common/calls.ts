export const CallType = { audio: 1, video: 2 } as const
export type CallType = (typeof CallType)[keyof typeof CallType]

/** Why a call ended for whoever hears it. */
export const CallEnd = {
  normal: 0,
  timeOut: 2,
  busy: 3,
  /** This device has lost it. */
  disconnected: 10,
  callerCancel: 11,
  calleeReject: 13,
  /** The caller has hung up, or the called. */
  hangUp: 15,
  beHangUp: 16,
  otherRejected: 17,
  otherAccepted: 18,
  peerDisconnected: 19,
} as const
export type CallEnd = (typeof CallEnd)[keyof typeof CallEnd]

export const callLimits = {
  /** The caller included. */
  people: 10,
  ringsFor: 45_000,
  /** Who has lost the connection may come back so long. */
  lostFor: 20_000,
} as const

/** A call as its members see it. */
export interface Call {
  /** Made by the caller's app. */
  callId: string
  callType: CallType
  callerId: string
  /** Whose members talk; none between two people. */
  teamId?: string
  /** The caller first. */
  members: CallMember[]
  /** How long they have talked already; none while nobody has answered. */
  seconds?: number
  /** Names the server's process that passes voices and pictures on. Without one, the two browsers speak to each other. */
  forwarder?: string
  /** Grows with every change: what arrives late is older. */
  version: number
}

export interface CallMember {
  accountId: string
  state: 'invited' | 'joined' | 'left'
  /** Why they have left, or never came. */
  end?: CallEnd
  microphone: boolean
  camera: boolean
}

/** What two browsers tell each other until their connection stands. */
export type CallSignal =
  | { attempt: number; description: { type: 'offer' | 'answer'; sdp: string } }
  | { attempt: number; candidate: CallCandidate }
  /** The caller is to begin anew. */
  | { again: true }

export interface CallCandidate {
  candidate: string
  sdpMid: string | null
  sdpMLineIndex: number | null
}

/** What a browser tells the forwarding process. */
export type ToForwarder = { is: 'join' } | { is: 'answer'; sdp: string }

/** What the forwarding process tells a browser. */
export type FromForwarder =
  | { is: 'offer'; sdp: string }
  | { is: 'seats'; seats: CallSeats }
  /** Whether somebody needs the small picture. */
  | { is: 'small'; wanted: boolean }

/** Who is heard and seen in which place of the connection. */
export type CallSeats = ({ accountId: string; picture: boolean } | null)[]

export interface IceServer {
  urls: string
  username?: string
  credential?: string
}
