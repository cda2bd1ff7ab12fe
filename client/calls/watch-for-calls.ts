import { im } from '#im/sdk/im.ts'

/** The code for calls comes with the first one, and listens by itself from then on. */
export function watchForCalls(): void {
  const load = () => {
    for (const end of ends) end()
    void import('./stage/shown-call.tsx')
  }
  const look = async () => {
    if ((await im.call('getCall')).data) load()
  }
  const ends = [im.on('onCallChanged', load), im.on('onDataSync', () => void look())]
  if (im.status === 'logined') void look()
}
