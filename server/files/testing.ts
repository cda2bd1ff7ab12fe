import type { UploadScene } from '#common/files.ts'
import type { TestAccount, TestServer } from '#server/testing.ts'

const onePixel = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')

/** Sends a picture up, and answers its address; without an account it belongs to an appeal. */
export async function uploadPicture(server: TestServer, scene: UploadScene, by?: TestAccount): Promise<string> {
  const { data } = await server.call<{ url: string; uploadUrl: string }>(
    'GET',
    `/api/upload/oss/credential?scene=${scene}&ext=png`,
    undefined,
    by?.token,
  )
  await fetch(server.address + data?.uploadUrl, { method: 'PUT', body: onePixel })
  return data?.url ?? ''
}
