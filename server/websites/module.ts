import { z } from 'zod'
import type { Module } from '#server/core/module.ts'
import { allowsFraming } from './framing.ts'

const Website = z.object({ host: z.hostname() })

export const websites: Module = {
  routes(route) {
    route.free('GET /api/websites/framing', Website, async ({ app, account, input, reply }) => {
      app.limits.take(`websites asked for by ${account}`, 60, 10 * 60_000)
      const isAllowed = await allowsFraming(input.host)
      reply.header('cache-control', 'private, max-age=3600')
      return isAllowed
    })
  },
}
