import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { Card } from './card.tsx'

const draw = (root: unknown, data?: unknown) => renderToStaticMarkup(<Card payload={{ root, data }} />)
/** The card's texts, with "|" between them. */
const read = (root: unknown, data?: unknown) =>
  draw(root, data)
    .replace(/<[^>]+>/g, '|')
    .replace(/\|+/g, '|')
    .replace(/^\||\|$/g, '')
const text = (words: string, style?: unknown) => ({ type: 'text', text: words, style })

test.each<[string, unknown, unknown, string]>([
  ['a card fills the template in a text', text('Hi {{name}}{{none}}'), { name: 'A' }, 'Hi A'],
  ['a card fills a template inside a value, too', text('{{line}}'), { line: '{{sum}} coins', sum: 5 }, '5 coins'],
  [
    'a broken part of a card shows an error, and the rest still appears',
    { type: 'row', children: [text('a', 'bold'), text('b'), 7, text('c', { fontSize: '9' }), text('d')] },
    {},
    '[节点异常:text] style is not an object|b|[节点异常:] part is not an object|[节点异常:text] fontSize is not a number|d',
  ],
  ['an unknown part of a card shows its type', { type: 'column', children: [{ type: 'video' }, text('b')] }, {}, '[unknown:video]|b'],
  ['a text in a card with an invalid colour shows an error', text('a', { color: '#zzzzzz' }), {}, '[节点异常:text] #zzzzzz is not a colour'],
  ['a card whose root is a text shows an error', 'text', {}, '[卡片渲染异常]'],
  ['a card whose data is a list shows an error', text('a'), [], '[卡片渲染异常]'],
  ['a card without a root shows nothing', undefined, {}, ''],
])('%s', (_, root, data, shown) => expect(read(root, data)).toBe(shown))

test.each<[object, string]>([
  [{ padding: [1, 2, 3, 4], margin: 8 }, 'padding:1px 4px 3px 2px;margin:8px'],
  [{ padding: [1, 2], color: '#fff' }, 'text-align:start'],
  [{ color: '#80FF0000' }, 'color:#FF000080;text-align:start'],
  [{ background: '#00ff00' }, 'background:#00ff00FF'],
  [{ fontWeight: 5 }, 'font-weight:500'],
  [{ fontWeight: 700 }, 'font-weight:900'],
  [{ fontWeight: '600', lineHeight: 21 }, 'text-align:start;line-height:1.5'],
])('a text in a card with the style %j gets the CSS %s', (style, css) => expect(draw(text('a', style))).toContain(css))

test('a card offers only known actions, and loads pictures only from this server', () => {
  const acting = (type: string, name: string) => draw({ type, text: 'Go', action: { name } })
  expect(acting('text', 'openUrl')).toContain('role="button"')
  expect(acting('text', 'eval')).not.toContain('role="button"')
  expect(acting('button', 'dismiss')).not.toContain('disabled')
  expect(acting('button', 'constructor')).toContain('disabled')
  const picture = (src: string) => draw({ type: 'image', src: '{{src}}' }, { src })
  expect(picture('/files/message/202603/a.png')).toContain('src="/files/message/202603/a.png"')
  expect(picture('https://example.com/a.png')).not.toContain('example.com')
})
