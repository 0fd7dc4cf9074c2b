/** Whether an error response comes from our server, not from a gateway or the login page of a public Wi-Fi network. */
export const isCloudErrorResponseBody = (body: unknown): boolean => firstErrorIn(body) !== undefined

/** Returns the error code in the body of an error response, or "error" if it has none. */
export function cloudErrorCode(body: unknown): string {
  const code = firstErrorIn(body)?.code
  return typeof code === 'string' ? code : 'error'
}

function firstErrorIn(body: unknown): { readonly code?: unknown } | undefined {
  if (Array.isArray(body)) return firstErrorIn(body[0])
  if (typeof body !== 'object' || body === null) return undefined
  if ('errors' in body && Array.isArray(body.errors)) return body.errors[0] ?? {}
  return 'code' in body && typeof body.code === 'string' ? body : undefined
}
