import { mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { FileFolder } from './file-store.ts'

let folder = ''
let files: FileFolder
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'))
  files = new FileFolder(folder)
})
afterEach(() => rmSync(folder, { recursive: true }))

const content = async function* (...chunks: (string | Promise<string>)[]) {
  for (const chunk of chunks) yield Buffer.from(await chunk)
}
const read = () => files.withPath('message/a', place => readFile(place, 'utf8'))
const arriving = () => readdirSync(join(folder, 'arriving'))

test('a file can be read when it is complete, and never changes', async () => {
  let end = (_: string) => {}
  const rest = new Promise<string>(resolve => {
    end = resolve
  })
  const slow = files.write('message/a', content('half ', rest))
  await expect.poll(arriving).toHaveLength(1)
  await expect(read()).rejects.toThrow('ENOENT')
  expect(await files.write('message/a', content('whole'))).toBe(true)
  end('more')
  expect([await slow, await files.write('message/a', content('late')), await read()]).toEqual([false, false, 'whole'])
  expect(arriving()).toEqual([])
})

test('an interrupted upload leaves no file, and the remains of a power failure are deleted after a day', async () => {
  const breaksOff = async function* () {
    yield* content('half')
    throw new Error('cut')
  }
  await expect(files.write('message/a', breaksOff())).rejects.toThrow('cut')
  expect([arriving(), readdirSync(join(folder, 'message'))]).toEqual([[], []])
  for (const name of ['old', 'new']) writeFileSync(join(folder, 'arriving', name), 'half')
  const twoDaysAgo = Date.now() / 1000 - 2 * 24 * 3600
  utimesSync(join(folder, 'arriving', 'old'), twoDaysAgo, twoDaysAgo)
  await files.removeIncomplete()
  expect(arriving()).toEqual(['new'])
})
