import { Readable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { serviceAccounts } from '#common/accounts.ts'
import { TRANSLATOR } from '#common/ai.ts'
import { MessageType, TEAM } from '#common/im/records.ts'
import { hashSecret, newPassword } from './auth/secrets.ts'
import type { App } from './core/app.ts'
import type { Reader } from './core/database.ts'
import { hireAgent } from './customer-service/agents.ts'
import { newKey } from './files/addresses.ts'
import { storeFile } from './files/store.ts'
import { makeFriends } from './friends/friends.ts'
import { storeMessage } from './im/messages.ts'
import { createUser } from './people/users.ts'
import { addSamplePosts, samplePictures } from './sample-posts.ts'
import { createTeam } from './teams/create-team.ts'

interface SampleAccount {
  name: string
  /** With which one signs in. */
  account: string
  password: string
}

const people = [
  { id: '210000001', phone: '13800000001', name: '林小满', face: 'she-1', says: '周六天气不错，一起去爬山吗？' },
  { id: '210000002', phone: '13800000002', name: '周一鸣', face: 'he-1', says: '好啊，几点出发？' },
  { id: '210000003', phone: '13800000003', name: '许知夏', face: 'she-2', says: '八点在南门见，早饭我带。' },
]

/**
 * Three friends with a team and a few posts, and an agent of the customer service, so that a new server can be tried at once;
 * nothing once there is anybody. Nor where codes go to real phones, whose owners could sign in as them, or where several servers work.
 */
export async function addSampleAccounts(app: App): Promise<SampleAccount[]> {
  const { smsUrl, databaseUrl } = app.settings
  if (smsUrl || databaseUrl || (await hasPeople(app.db.read))) return []
  const made = await Promise.all(
    people.map(async ({ id, phone, name, face, says }) => {
      const password = newPassword()
      return {
        id,
        phone,
        name,
        says,
        password,
        passwordHash: await hashSecret(password),
        avatar: await storeDrawing(app, id, 'avatar', `sample-faces/${face}`),
      }
    }),
  )
  const stored = samplePictures.map(
    async ({ by, name }) => [name, await storeDrawing(app, people[by]?.id ?? '', 'circle', `sample-pictures/${name}`)] as const,
  )
  const pictures = new Map(await Promise.all(stored))
  const agent = { name: 'Tovrel客服', password: newPassword() }
  const agentHash = await hashSecret(agent.password)
  return app.db.write(async tx => {
    await tx.takeTurn('sample accounts')
    if (await hasPeople(tx)) return []
    // With checked names they may open teams.
    for (const { says, password, ...user } of made) await createUser(tx, { ...user, realName: user.name })
    const [first = '', second = '', third = ''] = made.map(({ id }) => id)
    await makeFriends(tx, first, second)
    await makeFriends(tx, first, third)
    await makeFriends(tx, second, third)
    const receiverId = await createTeam(tx, first, '周末去哪儿', [second, third])
    for (const { id, says } of made) {
      await storeMessage(tx, { conversationType: TEAM, messageType: MessageType.text, senderId: id, receiverId, text: says })
    }
    await addSamplePosts(tx, [first, second, third], name => pictures.get(name) ?? '')
    const friends = made.map(({ name, phone, password }) => ({ name, account: phone, password }))
    return [...friends, { ...agent, account: await hireAgent(tx, agent.name, agentHash) }]
  })
}

async function hasPeople(db: Reader): Promise<boolean> {
  const found = await db
    .selectFrom('users')
    .select('id')
    .where('id', 'not in', [...Object.values(serviceAccounts), TRANSLATOR])
    .where('id', 'not like', 'ai-%')
    .limit(1)
    .execute()
  return found.length > 0
}

async function storeDrawing(app: App, ownerId: string, scene: 'avatar' | 'circle', name: string): Promise<string> {
  const { default: sharp } = await import('sharp')
  const drawn = sharp(fileURLToPath(new URL(`./${name}.svg`, import.meta.url)), { density: 130 })
  const isFace = scene === 'avatar'
  const key = newKey(scene, isFace ? 'png' : 'jpg', app.clock.now())
  const picture = isFace ? drawn.resize(400).png() : drawn.resize(1080).jpeg({ quality: 88 })
  await storeFile(app, key, ownerId, Readable.from([await picture.toBuffer()]))
  return `/files/${key}`
}
