/** The server will not take this file: another try changes nothing. The message is fit to show. */
export class FileRefused extends Error {}
