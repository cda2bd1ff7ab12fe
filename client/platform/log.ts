/** One line with a bracketed tag in front. Tokens and codes never belong here. */
export function log(line: string, ...details: unknown[]): void {
  console.info(line, ...details)
}

export function logError(line: string, error: unknown): void {
  console.error(line, error)
}
