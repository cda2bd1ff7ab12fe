/** One row of a list: repeated requests with the same outcome stand together. */
export interface RequestEntry<Request> {
  latest: Request
  older: Request[]
}

/** By the newest request of each row; the requests come newest first. */
export function foldRequests<Request>(requests: readonly Request[], keyOf: (request: Request) => string): Map<Request, RequestEntry<Request>> {
  const byKey = new Map<string, RequestEntry<Request>>()
  for (const request of requests) {
    const entry = byKey.get(keyOf(request))
    if (entry) entry.older.push(request)
    else byKey.set(keyOf(request), { latest: request, older: [] })
  }
  return new Map([...byKey.values()].map(entry => [entry.latest, entry]))
}
