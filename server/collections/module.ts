import { z } from 'zod'
import { imLimits } from '#common/im/limits.ts'
import type { Module } from '#server/core/module.ts'
import { Id, Page } from '#server/core/schemas.ts'
import { addCollection, collectionTables, getCollectionListExByOption, removeCollections } from './collections.ts'

const Known = z.object({ collectionId: z.string().regex(/^\d{1,15}$/) })
const Data = z.string().refine(text => Buffer.byteLength(text) <= imLimits.collectionBytes)

export const collections: Module = {
  migrations: collectionTables,
  personal: ['collections.accountId'],
  operations(on) {
    on('addCollection', z.object({ collectionType: z.int(), collectionData: Data, uniqueId: Id }), addCollection)
    const option = z.object({ collectionType: z.int().optional(), anchorCollection: Known.optional(), limit: Page.shape.limit })
    on('getCollectionListExByOption', option, getCollectionListExByOption)
    on('removeCollections', z.object({ collections: z.array(Known).min(1).max(imLimits.page) }), removeCollections)
  },
}
