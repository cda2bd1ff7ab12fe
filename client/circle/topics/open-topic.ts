import { topicPage } from '#client/circle/pages.ts'
import type { CirclePost, CircleTopic } from '#common/circle.ts'
import { openPage } from '#ui/navigation.tsx'

export type TopicHead = Pick<CircleTopic, 'id' | 'name'> & Partial<CircleTopic>

/** What people say about a topic. */
export function openTopic(topic: TopicHead): void {
  void openPage(topicPage, { topic })
}

/** The same from a post, to which a way leads back there. */
export function openTopicOf({ id, topicId, topicName = '' }: CirclePost): void {
  if (topicId && topicName.trim()) void openPage(topicPage, { topic: { id: topicId, name: topicName }, focusPostId: id })
}
