import type { Module } from '#server/core/module.ts'
import { filterMessage, lexicon } from './banned-words.ts'
import { commonInfoRoutes } from './routes.ts'

export const commonInfo: Module = {
  routes: commonInfoRoutes,
  start({ events, log }) {
    if (lexicon.ignored.length > 0) log.warn({ patterns: lexicon.ignored }, 'patterns of words.json that the word check leaves out')
    events.on('messageSending', (_tx, { message }) => filterMessage(message))
  },
}
