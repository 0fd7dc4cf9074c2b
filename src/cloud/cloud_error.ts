/** Whether an error response comes from our server, not from a gateway or the login page of a public Wi-Fi network. */
export const isCloudErrorResponseBody = (body: unknown): boolean => firstErrorIn(body) !== undefined

/** Returns the error code in the body of an error response, or "error" if it has none. */
export function cloudErrorCode(body: unknown): string {
  const code = firstErrorIn(body)?.code
  return typeof code === 'string' ? code : 'error'
}

/** Some endpoints respond only with an error code, such as "InvalidValue". A single word may come from a gateway. */
const codeAlone = /^[A-Z][a-z]+[A-Z][A-Za-z0-9]*$/

function firstErrorIn(body: unknown): { readonly code?: unknown } | undefined {
  if (Array.isArray(body)) return firstErrorIn(body[0])
  if (typeof body === 'string') return codeAlone.test(body) ? { code: body } : undefined
  if (typeof body !== 'object' || body === null) return undefined
  if ('errors' in body && Array.isArray(body.errors)) return body.errors[0] ?? {}
  return 'code' in body && typeof body.code === 'string' ? body : undefined
}
