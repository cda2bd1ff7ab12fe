/**
 * Everything that is stored for devices has a number in one sequence, and leaves in its order: a device that has seen
 * a number has seen all lower ones that concern it.
 */
export interface Outlet {
  /** Up to here everything has been sent to the devices of this server. */
  readonly sentUpTo: number
  /** Something has been stored under this number: `send` runs when its turn has come. */
  add(seq: number, send: () => void): void
  /** Sends everything that any server has stored by now. */
  catchUp(): Promise<void>
}
