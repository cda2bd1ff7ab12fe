import { type Account, connectPairs } from './writers.ts'

export interface Start {
  port: number
  accounts: Account[]
}

/** People who chat while a crowd does something, in a process of their own: that of the crowd is busy itself. Answers each message with the longest wait since the last one. */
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
    // Only now: the longest wait may be the one that still went on.
    if (isAsked) {
      process.send?.(longest)
      longest = 0
      isAsked = false
    }
    await new Promise(resolve => setTimeout(resolve, 2))
  }
})
