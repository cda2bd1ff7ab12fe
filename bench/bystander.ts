import { type Account, connectPairs } from './writers.ts'

export interface Start {
  port: number
  accounts: Account[]
}

/**
 * Sends chat messages while another process simulates a crowd. Whenever that process asks, reports how long the slowest reply has
 * taken since the last report, in milliseconds.
 */
process.once('message', async ({ port, accounts }: Start) => {
  const people = (await connectPairs(accounts, [{ port }])).flat()
  let [longest, isAsked] = [0, false]
  process.on('message', () => {
    isAsked = true
  })
  process.send?.('ready')
  for (let sent = 0; ; sent++) {
    const [from, to] = [people[sent % people.length], people[(sent + 1) % people.length]]
    if (!from || !to) break
    const began = performance.now()
    await new Promise<void>(resolve => {
      from.onReply = resolve
      from.send(to.id)
    })
    longest = Math.max(longest, performance.now() - began)
    // Reports only after this reply, because it may be the slowest one.
    if (isAsked) {
      process.send?.(longest)
      longest = 0
      isAsked = false
    }
    await new Promise(resolve => setTimeout(resolve, 2))
  }
})
