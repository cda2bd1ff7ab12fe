/** For whoever sends them to us when something went wrong; what stands beside a line never leaves the phone. */
const recent: string[] = []
const mostRecent = 400

export const recentLog = (): string => recent.join('\n')

function remember(line: string): void {
  if (recent.push(`${new Date().toISOString()} ${line}`) > mostRecent) recent.shift()
}

/** One line with a bracketed tag in front. Tokens, codes and what people write never belong here. */
export function log(line: string, ...details: unknown[]): void {
  remember(line)
  console.info(line, ...details)
}

export function logError(line: string, error: unknown): void {
  remember(line + (error instanceof Error ? (error.stack ?? error) : error))
  console.error(line, error)
}
