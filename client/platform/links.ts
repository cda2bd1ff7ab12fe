import { readHttpUrl } from '#common/lenient.ts'

const dialled = /^(tel:[\d+*#-]+|mailto:[^\s<>"']+@[^\s<>"']+)$/i

/** Addresses come from other people: only web pages, phone numbers and mail open. False when it is none of them. */
export function openLink(address: string): boolean {
  const trimmed = address.trim()
  const web = readHttpUrl(trimmed)
  if (web) window.open(web, '_blank', 'noopener,noreferrer')
  else if (dialled.test(trimmed)) window.location.href = trimmed
  else return false
  return true
}
