import { useEffect, useState } from 'react'
import { im } from '#im/sdk/im.ts'
import { type Message, SendingState } from '#im/sdk/types.ts'

/**
 * Address of the picked file of an own message. It stays in use after the upload, so that
 * what is on the screen does not load once more.
 */
export function useLocalFile({ localFile }: Pick<Message, 'localFile'>): string | undefined {
  const [file, setFile] = useState(localFile)
  const [address, setAddress] = useState<string>()
  if (localFile && localFile !== file) setFile(localFile)
  useEffect(() => {
    if (!file) return
    const made = URL.createObjectURL(file)
    setAddress(made)
    return () => URL.revokeObjectURL(made)
  }, [file])
  return address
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
