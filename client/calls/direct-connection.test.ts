import { afterEach, expect, test, vi } from 'vitest'
import type { CallSignal } from '#common/calls.ts'
import { DirectConnection } from './direct-connection.ts'
import type { OwnMedia } from './own-media.ts'

class FakePeer {
  static state = 'checking'
  localDescription = { type: 'offer', sdp: 'v=0' }
  remoteDescription: unknown
  get iceConnectionState() {
    return FakePeer.state
  }
  addTransceiver() {}
  getTransceivers = () => []
  getReceivers = () => []
  getStats = async () => new Map()
  async setLocalDescription() {}
  async setRemoteDescription(description: unknown) {
    this.remoteDescription = description
  }
  close() {}
}

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['in different networks, and no server says how the world sees them', [], 'checking', true],
  ['in one network', [], 'connected', false],
  ['on their way through two routers', [{ urls: 'stun:stun.example.com' }], 'checking', false],
])('two browsers %s: after two seconds, the server has to help: %#', async (_, iceServers, state, isHelped) => {
  vi.useFakeTimers()
  vi.stubGlobal('RTCPeerConnection', FakePeer)
  FakePeer.state = state
  const giveUp = vi.fn()
  const told: CallSignal[] = []
  const connection = new DirectConnection({
    own: {} as OwnMedia,
    receive: () => {},
    setFlowing: () => {},
    peerId: 'ben',
    isCaller: true,
    iceServers: Promise.resolve(iceServers),
    tell: signal => void told.push(signal),
    giveUp,
  })
  await vi.advanceTimersByTimeAsync(0)
  const [offer] = told
  if (!offer || !('description' in offer)) throw new Error('nothing was offered')
  await connection.hear({ attempt: offer.attempt, description: { type: 'answer', sdp: 'v=0' } })
  await vi.advanceTimersByTimeAsync(2000)
  expect(giveUp).toHaveBeenCalledTimes(isHelped ? 1 : 0)
  connection.close()
})
