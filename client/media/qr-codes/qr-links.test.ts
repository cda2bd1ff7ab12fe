import { expect, test } from 'vitest'
import { readQrLink, signInLink, teamLink, userLink } from './qr-links.ts'

test.each([
  [userLink('378875771'), { kind: 'user', id: '378875771' }],
  [teamLink('5820417000'), { kind: 'team', id: '5820417000' }],
  [signInLink('a+b/c='), { kind: 'signIn', id: 'a+b/c=' }],
  ['tovrel://qr-login?from=desktop&ticket=x', { kind: 'signIn', id: 'x' }],
  ['tovRel://user/', undefined],
  ['tovrel://user/378875771', undefined],
  ['tovRel://qr-login?ticket=x', undefined],
  ['tovrel://qr-login?ticket=', undefined],
  ['tovrel://qr-login', undefined],
  ['https://example.com/tovRel://user/1', undefined],
])('the QR code "%s" leads to %j', (text, target) => expect(readQrLink(text)).toEqual(target))
