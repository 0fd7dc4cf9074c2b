/** Whether the cloud itself says that something went wrong, not a gateway or a guest network before it. */
export function isCloudsWord(body: unknown): boolean {
  if (Array.isArray(body)) return isCloudsWord(body[0])
  return typeof body === 'object' && body !== null && 'errors' in body && Array.isArray(body.errors)
}

/** The cloud's own word for what went wrong, from the body of an error answer; "error" when it names none. */
export function cloudErrorCode(body: unknown): string {
  if (typeof body === 'string') return codeFromText(body)
  if (Array.isArray(body)) return cloudErrorCode(body[0])
  if (typeof body !== 'object' || body === null || !('errors' in body) || !Array.isArray(body.errors)) return 'error'
  const [first] = body.errors as { code?: unknown }[]
  return typeof first?.code === 'string' ? first.code : 'error'
}

function codeFromText(text: string): string {
  try {
    const parsed: unknown = JSON.parse(text)
    return typeof parsed === 'string' ? 'error' : cloudErrorCode(parsed)
  } catch {
    return text
  }
}
