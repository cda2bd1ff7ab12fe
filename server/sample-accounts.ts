import { randomBytes } from 'node:crypto'
import { hashSecret } from './auth/secrets.ts'
import type { App } from './core/app.ts'
import { makeFriends } from './friends/friends.ts'
import { createUser } from './people/users.ts'

interface SampleAccount {
  name: string
  phone: string
  password: string
}

/** Two people who know each other, so that a new server can be tried at once. */
export async function addSampleAccounts(app: App): Promise<SampleAccount[]> {
  const samples = [
    { name: '林小满', phone: '13800000001' },
    { name: '周一鸣', phone: '13800000002' },
  ].map(sample => ({ ...sample, password: `Tv1${randomBytes(6).toString('base64url')}` }))
  const hashes = await Promise.all(samples.map(({ password }) => hashSecret(password)))
  await app.db.write(async tx => {
    const ids: string[] = []
    for (const [index, { name, phone }] of samples.entries()) {
      ids.push((await createUser(tx, { name, phone, passwordHash: hashes[index] ?? '' })).id)
    }
    const [first = '', second = ''] = ids
    await makeFriends(tx, first, second)
  })
  return samples
}
