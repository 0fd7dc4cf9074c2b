/** Whether the cloud itself says that something went wrong, not a gateway or a guest network before it. */
export const isCloudsWord = (body: unknown): boolean => firstErrorIn(body) !== undefined

/** The cloud's own word for what went wrong, from the body of an error answer; "error" when it names none. */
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
