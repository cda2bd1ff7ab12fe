/** Whoever runs the server has to change something. They read one sentence, and no stack trace. */
export class SetupProblem extends Error {}

/** So say the databases and the system that there is no room, no right, no connection left, or a damaged file. */
const ofSurroundings = /^(SQLITE_(CANTOPEN|CORRUPT|FULL|IOERR|NOTADB|READONLY)|25006|42501|53|57P|EDQUOT|EIO|ENOSPC|EROFS)/

export function giveUp(error: unknown): never {
  const { code, message } = error as NodeJS.ErrnoException
  if (error instanceof SetupProblem) console.error(message)
  else console.error(ofSurroundings.test(code ?? '') ? `The data cannot be used: ${message}` : error)
  process.exit(1)
}
