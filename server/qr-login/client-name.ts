const systems = { Windows: /Windows/, Mac: /Macintosh/, Android: /Android/, iPad: /iPad/, iPhone: /iPhone/, Linux: /Linux|CrOS/ }
/** The first match counts, because most user agents also name other browsers: that of Edge contains "Chrome" and "Safari". */
const browsers = { Edge: /Edg/, Opera: /OPR/, Firefox: /Firefox|FxiOS/, Chrome: /Chrome|CriOS/, Safari: /Safari/ }

/** Returns system and browser, such as "Windows Chrome". Nothing is copied from the user agent, which may contain any text. */
export function clientName(userAgent = ''): string {
  const named = (names: Record<string, RegExp>) => Object.entries(names).find(([, sign]) => sign.test(userAgent))?.[0]
  return [named(systems), named(browsers)].filter(Boolean).join(' ')
}
