import { ImCode } from '#common/im/codes.ts'
import type { Module } from '#server/core/module.ts'
import { findBannedWord } from './banned-words.ts'
import { commonInfoRoutes } from './routes.ts'

export const commonInfo: Module = {
  routes: commonInfoRoutes,
  start({ events }) {
    events.on('messageSending', async (_tx, { message }) => {
      const { text, attachment } = message
      // Cards, file names and merged chats carry words too.
      if (findBannedWord(attachment ? `${text} ${JSON.stringify(attachment)}` : text)) message.errorCode = ImCode.contentFilter
    })
  },
}
