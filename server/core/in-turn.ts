const lines = new Map<string, Promise<unknown>>()

/** What waits in the same line is worked on one after another: of one account, for example, whatever it asks for at once. */
export function inTurn<Answer>(line: string, work: () => Promise<Answer>): Promise<Answer> {
  const answer = (lines.get(line) ?? Promise.resolve()).then(work)
  const ended = answer.catch(() => {})
  lines.set(line, ended)
  void ended.then(() => lines.get(line) === ended && lines.delete(line))
  return answer
}

let works = 0

/** For what keeps a thread busy: the same few read and write all files, and nobody gets one while they all work on something else. */
export function twoAtOnce<Answer>(kind: string, work: () => Promise<Answer>): Promise<Answer> {
  return inTurn(`${kind} ${works++ % 2}`, work)
}
