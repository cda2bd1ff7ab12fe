/** Version of this build. The server compares the app's version with its own to offer an update. */
export const appVersion = { name: '1.0.0', code: 10000 }
