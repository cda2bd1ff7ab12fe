import { refusals } from '#common/refusals.ts'
import { ReplyCode } from '#common/reply.ts'
import type { Text } from '#common/text.ts'

/** An answer that says no. The person reads it in their language, as it stands. */
export class Refusal extends Error {
  constructor(
    readonly text: Text,
    readonly code: number = ReplyCode.refused,
  ) {
    super(text[1])
  }
}

export function refuse(text: Text, code?: number): never {
  throw new Refusal(text, code)
}

/** For who writes the app: a person can do nothing about it. */
export function badArgument(name: string): Text {
  const [chinese, english] = refusals.badRequest
  return [`${chinese}: ${name}`, `${english}: ${name}`]
}
