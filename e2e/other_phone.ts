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

/**
 * Shares a device with a user who can then edit it, and accepts the invitation. Returns functions that change the user's
 * rights and that stop sharing.
 */
export async function shareDevice(
  cloudUrl: string,
  name: string,
  owner: { readonly email: string },
  { email }: { readonly email: string },
) {
  const share = '/api/v1/device-management/share'
  const [ownersPhone, phone] = [await otherPhone(cloudUrl, owner), await otherPhone(cloudUrl, { email })]
  const devices = (await ownersPhone('POST', '/api/v2/device-management/devices', {})) as readonly {
    readonly name: string
    readonly physicalDeviceIdentifier: string
  }[]
  const id = devices.find(device => device.name === name)?.physicalDeviceIdentifier
  const setRights = (accessRights: 'FullRights' | 'ViewOnly') =>
    ownersPhone('POST', `${share}/access/rights`, {
      usersToShareAccessRights: [email],
      devicesToShareAccessRights: [{ physicalDeviceIdentifier: id, accessRights }],
    })
  await setRights('FullRights')
  await phone('PATCH', `${share}/accept?physicalDeviceIdentifier=${id}`)
  const stopSharing = () =>
    ownersPhone('DELETE', `${share}/multiple`, { usersToUnshare: [email], devicesToUnshare: [id] })
  return { setRights, stopSharing }
}
