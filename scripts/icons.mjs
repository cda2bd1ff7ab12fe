/** Draws the app's icons from icon.svg. Run it after a change of the logo. */
import { readFileSync } from 'node:fs'
import sharp from 'sharp'

const folder = 'client/public'
const logo = readFileSync(`${folder}/icon.svg`, 'utf8')
// Phones cut this icon into their own shape, so it has no rounded corners, and more space around the logo.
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
