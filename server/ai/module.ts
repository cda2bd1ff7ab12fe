import { z } from 'zod'
import { imLimits } from '#common/im/limits.ts'
import type { Module } from '#server/core/module.ts'
import { Id, Page } from '#server/core/schemas.ts'
import { message } from '#server/im/schemas.ts'
import { aiUsersOf } from './ai-users.ts'
import { answersOf, answerTables } from './answers.ts'
import { addUserAIBot, botTables, getUserAIBotList } from './bots.ts'
import { proxyAIModelCall } from './calls.ts'
import { voiceToText } from './voice-to-text.ts'

const Call = z.object({
  accountId: Id,
  requestId: Id,
  content: z.object({ msg: z.string().min(1).max(imLimits.textLength), type: z.literal(0) }),
  promptVariables: z.record(z.string().max(50), z.string().max(200)).optional(),
  modelConfigParams: z.object({ temperature: z.number().min(0).max(2).optional() }).optional(),
})

/** AI users and speech recognition, both by external services. Features whose service is not set up are off. */
export const ai: Module = {
  migrations: { ...botTables, ...answerTables },
  personal: ['aiBots.ownerId'],
  start(app) {
    answersOf(app)
    return aiUsersOf(app).start()
  },
  http: (http, app) => void http.addHook('preClose', () => answersOf(app).close()),
  routes: voiceToText,

  operations(on) {
    on('getAIUserList', undefined, ({ app, db }) => aiUsersOf(app).list(db.read, app.clock.now()))
    on('getUserAIBotList', z.object({ pageToken: z.string().max(64).optional(), limit: Page.shape.limit }), getUserAIBotList)
    on('addUserAIBot', z.object({ accountId: Id }), addUserAIBot)
    on('proxyAIModelCall', Call, proxyAIModelCall)
    on('stopAIStreamMessage', message, call => answersOf(call.app).stop(call))
    on('regenAIMessage', message, call => answersOf(call.app).answerAgain(call))
  },
}
