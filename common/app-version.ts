/** Of this build. The app carries it along; the server compares it with its own. */
export const appVersion = { name: '1.0.0', code: 10000 }
