/** The requested item does not exist, or the person may not see it, so retrying does not help. The app displays the message. */
export class UnavailableError extends Error {}
