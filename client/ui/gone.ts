/** What was asked for is not there, or not for this person: another try changes nothing. The message is fit to show. */
export class Gone extends Error {}
