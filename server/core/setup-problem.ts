/** Whoever runs the server has to change something. They read one sentence, and no stack trace. */
export class SetupProblem extends Error {}

export function giveUp(error: unknown): never {
  console.error(error instanceof SetupProblem ? error.message : error)
  process.exit(1)
}
