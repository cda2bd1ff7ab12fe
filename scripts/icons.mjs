/** Draws the app's icons anew from icon.svg: run it after a change of the logo. */
import { readFileSync } from 'node:fs'
import sharp from 'sharp'

const folder = 'client/public'
const logo = readFileSync(`${folder}/icon.svg`, 'utf8')
// Phones cut their own shape out of this one: no corners, and more room around the mark.
const maskable = logo
  .replace(/ rx="\d+"/, '')
  .replace('<g id="mark">', '<g id="mark" transform="translate(256 256) scale(0.8) translate(-256 -256)">')

for (const [name, size, source] of [
  ['icon-192', 192, logo],
  ['icon-512', 512, logo],
  ['icon-maskable', 512, maskable],
  ['icon-apple', 180, maskable],
]) {
  await sharp(Buffer.from(source), { density: 144 }).resize(size).png({ compressionLevel: 9 }).toFile(`${folder}/${name}.png`)
}
