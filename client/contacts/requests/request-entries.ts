/** One row of the list. Repeated requests with the same outcome share a row. */
export interface RequestEntry<Request> {
  latest: Request
  older: Request[]
}

/** Groups requests into rows, each under its newest request. `requests` is sorted, with the newest first. */
export function foldRequests<Request>(requests: readonly Request[], keyOf: (request: Request) => string): Map<Request, RequestEntry<Request>> {
  const byKey = new Map<string, RequestEntry<Request>>()
  for (const request of requests) {
    const entry = byKey.get(keyOf(request))
    if (entry) entry.older.push(request)
    else byKey.set(keyOf(request), { latest: request, older: [] })
  }
  return new Map([...byKey.values()].map(entry => [entry.latest, entry]))
}
