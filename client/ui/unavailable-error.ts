/**
 * The requested item does not exist, or the person may not see it. Repeating the request does not help. The message is for
 * people.
 */
export class UnavailableError extends Error {}
