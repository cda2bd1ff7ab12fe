import { ReplyCode } from '#common/reply.ts'

/** An answer that says no. The message is shown to the person as it stands. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code: number = ReplyCode.refused,
  ) {
    super(message)
  }
}

export function refuse(message: string, code?: number): never {
  throw new Refusal(message, code)
}
