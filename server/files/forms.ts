import type { MultipartFile } from '@fastify/multipart'
import type { FastifyRequest } from 'fastify'
import { refuse } from '#server/core/refusal.ts'
import { brokenOff } from './store.ts'

/** That of a form, if there is one. */
export async function fileIn(request: FastifyRequest, mostBytes: number): Promise<MultipartFile | undefined> {
  return request.isMultipart() ? request.file({ limits: { fileSize: mostBytes } }).catch(refuseBrokenForm) : undefined
}

/** The whole of a small one. */
export const contentOf = (file: MultipartFile): Promise<Buffer> => file.toBuffer().catch(refuseBrokenForm)

/** Only what goes beyond a limit has a status of its own. */
function refuseBrokenForm(error: Error): never {
  if ('statusCode' in error) throw error
  return refuse(brokenOff)
}
