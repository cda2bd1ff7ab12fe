const systems = { Windows: /Windows/, Mac: /Macintosh/, Android: /Android/, iPad: /iPad/, iPhone: /iPhone/, Linux: /Linux|CrOS/ }
/** Most of them also call themselves by the names of those after them. */
const browsers = { Edge: /Edg/, Opera: /OPR/, Firefox: /Firefox|FxiOS/, Chrome: /Chrome|CriOS/, Safari: /Safari/ }

/** "Windows Chrome": made of known words, since whoever wants to be let in could send any other. */
export function clientName(userAgent = ''): string {
  const named = (names: Record<string, RegExp>) => Object.entries(names).find(([, sign]) => sign.test(userAgent))?.[0]
  return [named(systems), named(browsers)].filter(Boolean).join(' ')
}
