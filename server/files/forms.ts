import type { MultipartFile } from '@fastify/multipart'
import type { FastifyRequest } from 'fastify'
import { refuse } from '#server/core/refusal.ts'
import { incompleteUpload } from './store.ts'

/** Returns the file in the form, if there is one. */
export async function fileIn(request: FastifyRequest, mostBytes: number): Promise<MultipartFile | undefined> {
  // If the connection is closed already, the parser would wait forever.
  if (request.raw.destroyed) refuse(incompleteUpload)
  return request.isMultipart() ? request.file({ limits: { fileSize: mostBytes } }).catch(refuseBrokenForm) : undefined
}

/** Reads a small file into memory. */
export const contentOf = (file: MultipartFile): Promise<Buffer> => file.toBuffer().catch(refuseBrokenForm)

/** An error with a status code means that a limit was exceeded. All others mean that the form is incomplete. */
function refuseBrokenForm(error: Error): never {
  if ('statusCode' in error) throw error
  return refuse(incompleteUpload)
}
