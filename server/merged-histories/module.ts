import { z } from 'zod'
import { mergedLimits } from '#common/merged-histories.ts'
import type { Module } from '#server/core/module.ts'
import { refs } from '#server/im/schemas.ts'
import { mergedHistoryTables, mergeMessages, replaceByStoredHistory } from './merged-histories.ts'

export const mergedHistories: Module = {
  migrations: mergedHistoryTables,
  operations(on) {
    on('mergeMessages', z.object({ messages: refs(mergedLimits.messages).min(1), language: z.enum(['zh', 'en']) }), mergeMessages)
  },
  start({ events }) {
    events.on('messageSending', (tx, { message }) => (message.attachment ? replaceByStoredHistory(tx, message) : undefined))
  },
}
