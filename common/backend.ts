/**
 * All HTTP calls of the app, as `'METHOD path'(input): response`. Each feature declares its own, beside its records:
 * `declare module '#common/backend.ts' { interface BackendCalls { 'PUT /api/votes/:voteId'(ballot: Ballot): Vote } }`
 * The input is the query of a GET, and the body of all other requests.
 */
// biome-ignore lint/suspicious/noEmptyInterface: features add their calls to it
export interface BackendCalls {}

export type BackendCall = keyof BackendCalls & string

export type CallInput<Call extends BackendCall> = Parameters<BackendCalls[Call]> extends [infer Input] ? Input : undefined
export type CallAnswer<Call extends BackendCall> = ReturnType<BackendCalls[Call]>

type IdNames<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | IdNames<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never
/** Parameters in the path, such as `voteId` in `/api/votes/:voteId`. */
export type CallIds<Call extends BackendCall> = Record<IdNames<Call>, string>
