import type { ZodType } from 'zod'
import type { ImArgs, ImData, ImOperation, ImReply } from '#common/im/operations.ts'
import type { App } from './app.ts'
import type { Database } from './database.ts'
import type { Device } from './devices.ts'

export interface OperationCall<Op extends ImOperation> {
  app: App
  db: Database
  /** The signed-in account. */
  account: string
  /** The device that asks. */
  device: Device
  args: ImArgs<Op>
}

/** Data that is JSON already, and may stand for an event of the account's log (see `ImReply.seq`). */
export class ReadyData {
  constructor(
    readonly json: string,
    readonly seq?: number,
    /** Beside the data: it is there, though not as it was asked for. */
    readonly refusal?: Pick<ImReply, 'code' | 'errorDetails'>,
  ) {}
}

/**
 * Declares what a device may ask over its socket. The schema checks the arguments;
 * a refusal's code becomes the code of the reply.
 */
export type Operations = <Op extends ImOperation>(
  op: Op,
  args: ZodType<ImArgs<Op>> | undefined,
  handler: (call: OperationCall<Op>) => Promise<ImData<Op> | ReadyData>,
) => void
