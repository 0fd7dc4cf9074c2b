/** The most IDs in the URL of one request. Servers and gateways reject URLs that are longer than some 8 kB. */
const idsPerRequest = 100

/**
 * For requests with one query parameter for each device: calls `send` with at most 100 IDs at a time, and resolves to
 * all responses.
 */
export function sendInBatches<Id, T>(
  ids: readonly Id[],
  send: (ids: readonly Id[]) => Promise<T>,
): Promise<readonly T[]> {
  const batches = Array.from({ length: Math.ceil(ids.length / idsPerRequest) }, (_, batch) =>
    ids.slice(batch * idsPerRequest, (batch + 1) * idsPerRequest),
  )
  return Promise.all(batches.map(send))
}
