/** Exit code of the media process if its port is in use. */
export const noPort = 3
