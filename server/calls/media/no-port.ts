/** The media process ends with this code when it cannot have its port. */
export const noPort = 3
