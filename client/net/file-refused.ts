/** The server has refused the file, so retrying does not help. The message is for people. */
export class FileRefused extends Error {}
