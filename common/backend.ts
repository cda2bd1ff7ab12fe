/**
 * Everything that the app asks over HTTP, as `'METHOD path'(input): answer`. Each capability adds its calls beside its records:
 * `declare module '#common/backend.ts' { interface BackendCalls { 'PUT /api/votes/:voteId'(ballot: Ballot): Vote } }`
 * The input travels as the query of a GET, and as the body of everything else.
 */
// biome-ignore lint/suspicious/noEmptyInterface: capabilities add their calls to it
export interface BackendCalls {}

export type BackendCall = keyof BackendCalls & string

export type CallInput<Call extends BackendCall> = Parameters<BackendCalls[Call]> extends [infer Input] ? Input : undefined
export type CallAnswer<Call extends BackendCall> = ReturnType<BackendCalls[Call]>

type IdNames<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | IdNames<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never
/** What stands in the path. */
export type CallIds<Call extends BackendCall> = Record<IdNames<Call>, string>
