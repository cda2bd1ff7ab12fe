import { readHttpUrl } from '#common/lenient.ts'

const dialled = /^(tel:[\d+*#-]+|mailto:[^\s<>"']+@[^\s<>"']+)$/i

/**
 * Opens a link from another person. Allows only websites, phone numbers and e-mail addresses, and returns false for anything
 * else.
 */
export function openLink(address: string): boolean {
  const trimmed = address.trim()
  const web = readHttpUrl(trimmed)
  if (web) window.open(web, '_blank', 'noopener,noreferrer')
  else if (dialled.test(trimmed)) window.location.href = trimmed
  else return false
  return true
}
