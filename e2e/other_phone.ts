import { password } from './app'

/**
 * Signs in on another phone of the same user, without a user interface. Returns a function that sends its requests to
 * the local cloud.
 */
export async function otherPhone(cloudUrl: string, { email }: { readonly email: string }) {
  const send = async (method: string, path: string, body?: unknown, token = '') => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
    const response = await fetch(cloudUrl + path, { method, headers, body: JSON.stringify(body) ?? null })
    if (!response.ok) throw new Error(`local cloud: ${response.status} for ${path}`)
    return response.status === 204 ? undefined : response.json()
  }
  const { accessToken } = await send('POST', '/api/v1/location-lookup/login', { email, password })
  return (method: string, path: string, body?: unknown) => send(method, path, body, accessToken)
}
