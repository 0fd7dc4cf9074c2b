import { password } from './app'

/** Another phone of the same user, without its screen: gives what sends a request of theirs to the local cloud. */
export async function otherPhone(cloudUrl: string, { email }: { readonly email: string }) {
  const send = async (method: string, path: string, body?: unknown, token = '') => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
    const answer = await fetch(cloudUrl + path, { method, headers, body: JSON.stringify(body) ?? null })
    if (!answer.ok) throw new Error(`local cloud: ${answer.status} for ${path}`)
    return answer.status === 204 ? undefined : answer.json()
  }
  const { accessToken } = await send('POST', '/api/v1/location-lookup/login', { email, password })
  return (method: string, path: string, body?: unknown) => send(method, path, body, accessToken)
}
