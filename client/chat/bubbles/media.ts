import { type RefCallback, useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { im } from '#im/sdk/im.ts'
import { type Message, SendingState } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { cropToFrame } from '#platform/pictures.ts'
import { makeVideoThumbnail } from '#platform/videos.ts'

const rememberedFiles = 30
/** The last files sent from this device and their thumbnails, by message id. They are shown without a download. */
const sentFiles = new Map<string, Blob>()
session.onReset(() => sentFiles.clear())

function remember(key: string, file: Blob): void {
  sentFiles.set(key, file)
  const [oldest = ''] = sentFiles.keys()
  if (sentFiles.size > rememberedFiles) sentFiles.delete(oldest)
}

/** The original file, if it was sent from this device a short while ago. */
export const sentFile = ({ localFile, messageClientId }: Message): Blob | undefined => localFile ?? sentFiles.get(messageClientId)

interface Size {
  width: number
  height: number
}

/** Object URL of a file that the user picked for a message, also after the upload. With `frame`, the URL of a thumbnail. */
export function useLocalFile({ localFile, messageClientId }: Pick<Message, 'localFile' | 'messageClientId'>, frame?: Size): string | undefined {
  const { width, height } = frame ?? {}
  const key = frame ? `${messageClientId} drawn` : messageClientId
  const [file, setFile] = useState(() => sentFiles.get(key))
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    if (!localFile || sentFiles.has(key)) return
    const show = (shown: Blob | undefined) => {
      if (!shown) return
      remember(key, shown)
      setFile(shown)
    }
    if (!width || !height) return show(localFile)
    if (localFile.type.startsWith('video/')) remember(messageClientId, localFile)
    // Shows the original until its thumbnail is ready.
    if (localFile.type.startsWith('image/')) setFile(localFile)
    void makeThumbnail({ width, height }, localFile).then(show)
  }, [localFile, messageClientId, key, width, height])
  useLayoutEffect(() => {
    if (!file) return
    const made = URL.createObjectURL(file)
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [file])
  return address
}

const makeThumbnail = (frame: Size, file: Blob) => (file.type.startsWith('video/') ? makeVideoThumbnail(file) : cropToFrame(file, frame))

const mediaElements = new Map<string, Set<HTMLElement>>()

/** The element that shows the picture or video of a message. If several pages show it, the one that opened last. */
export const mediaElementOf = (messageClientId: string): HTMLElement | undefined => [...(mediaElements.get(messageClientId) ?? [])].at(-1)

export function useFrame({ messageClientId }: Pick<Message, 'messageClientId'>): RefCallback<HTMLElement> {
  return useCallback(
    frame => {
      if (!frame) return
      const places = mediaElements.get(messageClientId) ?? new Set()
      mediaElements.set(messageClientId, places.add(frame))
      return () => {
        places.delete(frame)
        if (places.size === 0 && mediaElements.get(messageClientId) === places) mediaElements.delete(messageClientId)
      }
    },
    [messageClientId],
  )
}

/** Upload progress of the message's file, from 0 to 1. `undefined` if nothing is being uploaded. */
export function useUpload({ messageClientId, attachmentUploadState }: Message): number | undefined {
  const [fraction, setFraction] = useState(0)
  const uploading = attachmentUploadState === SendingState.sending
  useEffect(() => {
    if (!uploading) return
    return im.on('onUploadProgress', progress => progress.messageClientId === messageClientId && setFraction(progress.fraction))
  }, [uploading, messageClientId])
  return uploading ? fraction : undefined
}
