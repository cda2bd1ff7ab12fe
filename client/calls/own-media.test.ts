import { beforeEach, expect, test, vi } from 'vitest'
import { showAppToast } from '#ui/toast.tsx'
import { OwnMedia } from './own-media.ts'

vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))

class Track {
  enabled = true
  isLive = true
  onended?: () => void
  constructor(readonly kind: string) {}
  stop(): void {
    this.isLive = false
  }
}
let tracks: Track[]
let isRefused: boolean
/** When this resolves, microphone and camera open. */
let door: Promise<void>
function openSlowly(): () => void {
  let open = () => {}
  door = new Promise(resolve => {
    open = resolve
  })
  return open
}

beforeEach(() => {
  vi.clearAllMocks()
  tracks = []
  isRefused = false
  door = Promise.resolve()
  const getUserMedia = async ({ video }: MediaStreamConstraints) => {
    await door
    if (isRefused) throw new DOMException('no', 'NotAllowedError')
    const track = new Track(video ? 'video' : 'audio')
    tracks.push(track)
    return { getTracks: () => [track] }
  }
  Object.assign(navigator, { mediaDevices: { getUserMedia, enumerateDevices: async () => [] } })
})

/** The devices that are really recording. */
const live = () => tracks.filter(({ isLive, enabled }) => isLive && enabled).map(({ kind }) => kind)
const shown = (own: OwnMedia) => [...(own.microphoneOn ? ['audio'] : []), ...(own.cameraOn ? ['video'] : [])]

test.each<[string, (own: OwnMedia) => Promise<unknown>, string[]]>([
  ['microphone and camera are on', async own => [await own.setMicrophone(true), await own.setCamera(true)], ['audio', 'video']],
  ['the person mutes', async own => [await own.setMicrophone(true), await own.setMicrophone(false)], []],
  [
    'the person mutes and speaks again',
    async own => [await own.setMicrophone(true), await own.setMicrophone(false), await own.setMicrophone(true)],
    ['audio'],
  ],
  [
    'the person mutes while the microphone still opens',
    async own => {
      const open = openSlowly()
      const opened = own.setMicrophone(true)
      await own.setMicrophone(false)
      open()
      await opened
    },
    [],
  ],
  [
    'the person turns the camera off while it still opens',
    async own => {
      const open = openSlowly()
      const opened = own.setCamera(true)
      await own.setCamera(false)
      open()
      await opened
    },
    [],
  ],
  [
    'the call ends while microphone and camera still open',
    async own => {
      const open = openSlowly()
      const opened = [own.setMicrophone(true), own.setCamera(true)]
      own.close()
      open()
      await Promise.all(opened)
    },
    [],
  ],
  ['the person switches to the other camera', async own => [await own.setCamera(true), await own.setCamera(true, 'environment')], ['video']],
  [
    'the phone takes the microphone away',
    async own => {
      await own.setMicrophone(true)
      tracks[0]?.stop()
      tracks[0]?.onended?.()
    },
    [],
  ],
])('when %s, only the devices that are shown as on are recording', async (_, act, expected) => {
  const own = new OwnMedia()
  await act(own)
  expect(live()).toEqual(expected)
  expect(shown(own)).toEqual(expected)
  own.close()
  expect(tracks.filter(({ isLive }) => isLive)).toEqual([])
})

test('a device that does not open stays off, and the person learns why', async () => {
  isRefused = true
  const own = new OwnMedia()
  expect([await own.setCamera(true), shown(own)]).toEqual([false, []])
  expect(vi.mocked(showAppToast).mock.calls).toEqual([['启动摄像头权限被拒绝']])
})
