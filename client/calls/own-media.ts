import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { noMicrophoneText } from '#client/chat/voice/voice-texts.ts'
import { log } from '#platform/log.ts'
import { permissionStatus } from '#platform/permissions.ts'
import { texts } from '#ui/language.ts'
import { showAppToast } from '#ui/toast.tsx'

const t = texts({
  notSecure: ['浏览器只允许HTTPS网页使用摄像头', 'Browsers let only HTTPS pages use the camera.'],
  refused: ['启动摄像头权限被拒绝', 'Start camera permission denied.'],
  missing: ['没有找到摄像头', 'No camera was found.'],
  busy: ['摄像头打不开，可能正被其他应用使用', 'The camera does not open. Another app may be using it.'],
})

/** The camera at the front, or the one at the back. */
type Facing = 'user' | 'environment'

const sizes = { large: { width: 1280, height: 720 }, small: { width: 640, height: 360 } }

/** Microphone and camera of this device during a call. What is said to be off is off, whatever failed. */
export class OwnMedia {
  voice: MediaStreamTrack | undefined
  picture: MediaStreamTrack | undefined
  isMuted = false
  facing: Facing = 'user'
  isVoiceComing = false
  isPictureComing = false
  /** Computers often have but one. */
  hasSecondCamera = false
  /** The person, or the phone, does not allow what was asked for last. */
  isRefused = false
  /** Grow with everything that is asked: what opens too late is closed again. */
  #cameraTurn = 0
  #voiceTurn = 0
  readonly #pictures

  /** Among many people, each picture is small, and phones have enough to do. */
  constructor(pictures: keyof typeof sizes = 'large') {
    this.#pictures = pictures
    makeAutoObservable(this, { voice: observableRef, picture: observableRef, isRefused: false })
  }

  get microphoneOn(): boolean {
    return this.voice !== undefined && !this.isMuted
  }
  get cameraOn(): boolean {
    return this.picture !== undefined
  }

  /** For the others, and for this page when it is loaded anew: what still opens counts as on. */
  get wanted(): { microphone: boolean; camera: boolean } {
    return { microphone: !this.isMuted && (this.isVoiceComing || this.microphoneOn), camera: this.isPictureComing || this.cameraOn }
  }

  /** False when it did not open: the person has been told why. */
  async setMicrophone(on: boolean): Promise<boolean> {
    this.isMuted = !on
    if (this.voice) this.voice.enabled = on
    if (!on || this.voice) return true
    const turn = ++this.#voiceTurn
    this.isVoiceComing = true
    const voice = await this.open('microphone', { audio: true })
    if (turn !== this.#voiceTurn) voice?.stop()
    else this.keepVoice(voice)
    return voice !== undefined
  }

  async setCamera(on: boolean, facing = this.facing): Promise<boolean> {
    const turn = ++this.#cameraTurn
    // Many phones open only one at a time.
    this.keepPicture(undefined)
    if (!on) return true
    this.isPictureComing = true
    const picture = await this.open('camera', { video: { ...sizes[this.#pictures], frameRate: 24, facingMode: facing } })
    if (turn !== this.#cameraTurn) picture?.stop()
    else this.keepPicture(picture, facing)
    // Browsers name all of them once they may use one.
    if (picture) void this.countCameras()
    return picture !== undefined
  }

  close(): void {
    this.#voiceTurn++
    this.#cameraTurn++
    this.keepVoice(undefined)
    this.keepPicture(undefined)
  }

  private async open(device: 'microphone' | 'camera', wanted: MediaStreamConstraints): Promise<MediaStreamTrack | undefined> {
    this.isRefused = false
    try {
      return (await navigator.mediaDevices.getUserMedia(wanted)).getTracks()[0]
    } catch (error) {
      log(`[Calls] the ${device} did not open: ${error}`)
      this.isRefused ||= error instanceof DOMException && error.name === 'NotAllowedError'
      showAppToast(device === 'microphone' ? await noMicrophoneText(error) : await noCameraText(error))
      return undefined
    }
  }

  private async countCameras(): Promise<void> {
    const devices = await navigator.mediaDevices.enumerateDevices()
    runInAction(() => {
      this.hasSecondCamera = devices.filter(({ kind }) => kind === 'videoinput').length > 1
    })
  }

  private keepVoice(voice: MediaStreamTrack | undefined): void {
    this.voice?.stop()
    this.voice = voice
    this.isVoiceComing = false
    if (!voice) return
    voice.enabled = !this.isMuted
    // The phone takes it away for a call of its own, and a headset can be unplugged.
    voice.onended = () => this.keepVoice(undefined)
  }

  private keepPicture(picture: MediaStreamTrack | undefined, facing = this.facing): void {
    this.picture?.stop()
    this.picture = picture
    this.isPictureComing = false
    this.facing = facing
    if (picture) picture.onended = () => this.keepPicture(undefined)
  }
}

async function noCameraText(error: unknown): Promise<string> {
  if ((await permissionStatus('camera')) === 'missing') return t.notSecure
  const name = error instanceof DOMException ? error.name : ''
  return name === 'NotAllowedError' ? t.refused : name === 'NotFoundError' ? t.missing : t.busy
}
