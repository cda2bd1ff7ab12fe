import { type Account, connectPairs } from './writers.ts'

export interface Start {
  port: number
  accounts: Account[]
}

/**
 * Measures how long people who chat wait for a reply while many others do something at once. This needs its own process,
 * because the one that simulates the others is busy. Each message from that process is answered with the longest wait since
 * the previous one, in milliseconds.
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
    // Answers only after the reply that is still awaited, since this wait may be the longest.
    if (isAsked) {
      process.send?.(longest)
      longest = 0
      isAsked = false
    }
    await new Promise(resolve => setTimeout(resolve, 2))
  }
})
