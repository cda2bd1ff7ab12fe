import { setImmediate } from 'node:timers/promises'

const latest = new Map<string, Promise<unknown>>()

/**
 * For answers that can be long: what one account asks for at once is worked on one after another,
 * and everybody else has a turn in between.
 */
export function inTurn<Call extends { account: string }, Answer>(work: (call: Call) => Promise<Answer>): (call: Call) => Promise<Answer> {
  return call => {
    const { account } = call
    const before = latest.get(account)
    const answer = before ? before.then(() => setImmediate()).then(() => work(call)) : work(call)
    const done: Promise<unknown> = answer
      .catch(() => {})
      .then(() => {
        if (latest.get(account) === done) latest.delete(account)
      })
    latest.set(account, done)
    return answer
  }
}
