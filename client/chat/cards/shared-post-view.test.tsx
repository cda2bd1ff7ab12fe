import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { MessageType } from '#common/im/records.ts'
import type { Message } from '#im/sdk/types.ts'
import { language } from '#ui/language.ts'
import { SharedPostView } from './shared-post-view.tsx'

test.each([
  ['constructor', 'constructor'],
  ['分享了几张照片', 'Shared some pictures'],
  ['', 'Shared a post'],
])('a shared post with the description "%s" is shown as "%s"', (content, shown) => {
  language.choose('en')
  const message = { messageType: MessageType.custom, attachment: { data: { postId: '1', content } } } as unknown as Message
  expect(renderToStaticMarkup(<SharedPostView message={message} />)).toContain(`>${shown}</span>`)
})
