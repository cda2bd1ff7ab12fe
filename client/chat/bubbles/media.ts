import { type RefCallback, useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { im } from '#im/sdk/im.ts'
import { type Message, SendingState } from '#im/sdk/types.ts'
import { session } from '#im/session.ts'
import { cutToFrame } from '#platform/pictures.ts'

const rememberedFiles = 30
/** The files that were sent last, by message: nobody waits for a picture that they have just sent. */
const sentFiles = new Map<string, Blob>()
session.onReset(() => sentFiles.clear())

function remember(messageClientId: string, file: Blob): void {
  sentFiles.set(messageClientId, file)
  const [oldest = ''] = sentFiles.keys()
  if (sentFiles.size > rememberedFiles) sentFiles.delete(oldest)
}

/** Address of the picked file of an own message, also after the upload; of a picture that of what fits its frame. */
export function useLocalFile(
  { localFile, messageClientId }: Pick<Message, 'localFile' | 'messageClientId'>,
  frame?: { width: number; height: number },
): string | undefined {
  const [file, setFile] = useState(() => sentFiles.get(messageClientId))
  const [address, setAddress] = useState<string>()
  const { width, height } = frame ?? {}
  useEffect(() => {
    if (!localFile || sentFiles.has(messageClientId)) return
    const show = (shown: Blob) => {
      remember(messageClientId, shown)
      setFile(shown)
    }
    if (width && height) void cutToFrame(localFile, { width, height }).then(show)
    else show(localFile)
  }, [localFile, messageClientId, width, height])
  useLayoutEffect(() => {
    if (!file) return
    const made = URL.createObjectURL(file)
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [file])
  return address
}

const frames = new Map<string, Set<HTMLElement>>()

/** Where the picture or video of a message is seen now: the last place that has shown it. */
export const frameOf = (messageClientId: string): HTMLElement | undefined => [...(frames.get(messageClientId) ?? [])].at(-1)

export function useFrame({ messageClientId }: Pick<Message, 'messageClientId'>): RefCallback<HTMLElement> {
  return useCallback(
    frame => {
      if (!frame) return
      const places = frames.get(messageClientId) ?? new Set()
      frames.set(messageClientId, places.add(frame))
      return () => {
        places.delete(frame)
        if (places.size === 0 && frames.get(messageClientId) === places) frames.delete(messageClientId)
      }
    },
    [messageClientId],
  )
}

/** From 0 to 1 while the message's file goes up, else nothing. */
export function useUpload({ messageClientId, attachmentUploadState }: Message): number | undefined {
  const [fraction, setFraction] = useState(0)
  const uploading = attachmentUploadState === SendingState.sending
  useEffect(() => {
    if (!uploading) return
    return im.on('onUploadProgress', progress => progress.messageClientId === messageClientId && setFraction(progress.fraction))
  }, [uploading, messageClientId])
  return uploading ? fraction : undefined
}
