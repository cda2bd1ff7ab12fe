const lines = new Map<string, Promise<unknown>>()

/** What waits in the same line is worked on one after another: of one account, for example, whatever it asks for at once. */
export function inTurn<Answer>(line: string, work: () => Promise<Answer>): Promise<Answer> {
  const answer = (lines.get(line) ?? Promise.resolve()).then(work)
  const ended = answer.catch(() => {})
  lines.set(line, ended)
  void ended.then(() => lines.get(line) === ended && lines.delete(line))
  return answer
}
