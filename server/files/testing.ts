import sharp from 'sharp'
import type { UploadScene } from '#common/files.ts'
import type { TestAccount, TestServer } from '#server/testing.ts'

const onePixel = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')

/** Uploads a picture and returns its address. Only photos for an appeal can be uploaded without an account. */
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

/** JPEG scans as hex, one for each colour channel. */
const colourScans = ['ffda0008010100003f002b', 'ffda0008010211003f000f', 'ffda0008010311003f000f']

/** A valid JPEG of 8 × 8 points. */
export async function pictureWithScans(scans: number): Promise<Uint8Array<ArrayBuffer>> {
  const picture = sharp({ create: { width: 8, height: 8, channels: 3, background: '#fff' } })
  const [header = ''] = (await picture.jpeg({ optimiseCoding: false }).toBuffer()).toString('hex').split('ffda')
  const content = Array.from({ length: scans }, (_, scan) => colourScans[scan % colourScans.length])
  return new Uint8Array(Buffer.from(`${header}${content.join('')}ffd9`, 'hex'))
}
