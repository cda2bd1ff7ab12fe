import { expect, test } from 'vitest'
import type { Message } from '#im/sdk/types.ts'
import { teamLossIn } from './team-loss.ts'

const notice = (type: number, senderId: string, ...targetIds: string[]) => ({ messageType: 5, senderId, attachment: { type, targetIds } }) as Message

test.each([
  ['somebody dismissed the team', [notice(3, 'ann'), notice(4, 'ann')], 'dismissed'],
  ['I dismissed it', [notice(4, 'me')], undefined],
  ['I was removed', [notice(1, 'ann', 'ben', 'me')], 'removed'],
  ['somebody else was', [notice(1, 'ann', 'ben')], undefined],
])('%s', (_, messages, loss) => expect(teamLossIn(messages, 'me')).toBe(loss))
