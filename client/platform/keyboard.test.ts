import { expect, test } from 'vitest'
import { Keyboard } from './keyboard.ts'

test('the keyboard height is what is hidden while a text field has the focus', () => {
  const keyboard = new Keyboard()
  const see = (height: number, isTyping: boolean, width = 390) => {
    keyboard.measure({ width, height }, isTyping)
    return keyboard.height
  }
  expect([see(800, false), see(744, true), see(500, true)]).toEqual([0, 0, 300])
  // The field has lost the focus, but the keyboard is still closing.
  expect([see(600, false), see(800, false)]).toEqual([200, 0])
  // The window was made smaller, then rotated.
  expect([see(400, false), see(390, true, 800)]).toEqual([0, 0])
  expect(keyboard.lastHeight).toBe(300)
})
