import { useEffect, useState } from 'react'
import { im } from './sdk/im.ts'

/** Most connections come back before anybody would notice. */
const noticedAfter = 1000

/** Whether the connection is away for so long that an observer should say so. */
export function useIsAway(): boolean {
  const isConnecting = im.status === 'connecting'
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    if (!isConnecting) return
    const timer = setTimeout(() => setLong(true), noticedAfter)
    return () => {
      clearTimeout(timer)
      setLong(false)
    }
  }, [isConnecting])
  return isConnecting && isLong
}
