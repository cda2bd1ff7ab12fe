import { setImmediate } from 'node:timers/promises'

interface Line {
  last: Promise<unknown>
  /** When everybody else had their last turn. */
  since: number
}
const lines = new Map<string, Line>()
/** Milliseconds. */
const longestTurn = 5

/** What one account asks for at once is worked on one after another, and when that takes long, everybody else has a turn in between. */
export function inTurn<Call extends { account: string }, Answer>(work: (call: Call) => Promise<Answer>): (call: Call) => Promise<Answer> {
  return call => {
    const { account } = call
    const line = lines.get(account) ?? { last: Promise.resolve(), since: performance.now() }
    lines.set(account, line)
    const answer = line.last.then(async () => {
      if (performance.now() - line.since > longestTurn) {
        await setImmediate()
        line.since = performance.now()
      }
      return work(call)
    })
    const last = answer.catch(() => {})
    line.last = last
    void last.then(() => line.last === last && lines.delete(account))
    return answer
  }
}
