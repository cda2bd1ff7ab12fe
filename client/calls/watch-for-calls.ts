import { im } from '#im/sdk/im.ts'

/** The code for calls comes with the first one, and listens by itself from then on. */
export function watchForCalls(): void {
  const load = () => {
    stop()
    void import('./stage/shown-call.tsx')
  }
  const look = async () => {
    if ((await im.call('getCall')).data) load()
  }
  const stop = im.follow({ onCallChanged: load, onDataSync: () => void look() })
  if (im.status === 'logined') void look()
}
