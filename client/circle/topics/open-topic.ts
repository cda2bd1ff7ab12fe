import { topicPage } from '#client/circle/pages.ts'
import type { CirclePost, CircleTopic } from '#common/circle.ts'
import { openPage } from '#ui/navigation.tsx'

export type TopicHead = Pick<CircleTopic, 'id' | 'name'> & Partial<CircleTopic>

/** Opens the page with a topic's posts. */
export function openTopic(topic: TopicHead): void {
  void openPage(topicPage, { topic })
}

/** Opens the topic of a post. A button there scrolls to this post. */
export function openTopicOf({ id, topicId, topicName = '' }: CirclePost): void {
  if (topicId && topicName.trim()) void openPage(topicPage, { topic: { id: topicId, name: topicName }, focusPostId: id })
}
