import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { bubbleStyles } from '#common/bubble-styles.ts'

const theme = readFileSync('client/ui/theme.css', 'utf8')
const themeColour = (name: string) => new RegExp(`--${name}: (#\\w{6})`).exec(theme)?.[1] ?? ''

function brightness(colour: string): number {
  const [red = 0, green = 0, blue = 0] = (colour.match(/\w\w/g) ?? []).map(pair => {
    const part = Number.parseInt(pair, 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}
function contrast(one: string, other: string): number {
  const [dark = 0, light = 0] = [brightness(one), brightness(other)].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

test.each(bubbleStyles)('text and links are readable in the bubble style $id', ({ selfBgColor, receiveBgColor, textColor }) => {
  const accents = ['text', 'text-2', 'link'].map(themeColour)
  expect(contrast(textColor, selfBgColor)).toBeGreaterThan(4.5)
  for (const colour of accents) expect(contrast(colour, receiveBgColor)).toBeGreaterThan(4.5)
  if (textColor !== '#ffffff') for (const colour of accents) expect(contrast(colour, selfBgColor)).toBeGreaterThan(4.5)
})
