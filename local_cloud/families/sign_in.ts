import { type Call, type Family, ok, ownState, Refusal } from '../family'
import { newUser, type User } from '../world/user'

interface Credentials {
  readonly email?: string
  readonly password?: string
}

function userOf({ cloud }: Call, { email, password }: Credentials): User {
  if (!email || !password) throw new Refusal(400, 'InvalidValue')
  const user = cloud.world.users.get(email.toLowerCase())
  if (user?.lock) throw new Refusal(400, user.lock)
  if (user?.password !== password) throw new Refusal(400, 'InvalidUsernameOrPassword')
  return user
}

/** Apps older than this are sent to the store. */
const appVersions = ownState(() => ({ oldest: '6.0.0' }))

/** The lookup service knows which region a user belongs to; tokens are renewed by the region's own cloud. */
export default {
  /** Every app may ask this, signed in or not. */
  'GET /api/v1/device-management/devices/versions/all': call => {
    const { oldest } = appVersions(call)
    return ok({ Android: oldest, iOS: oldest })
  },
  'PUT /control/oldest-app-version': call => {
    appVersions(call).oldest = String(call.body)
    return ok()
  },
  'POST /api/v1/location-lookup/login': call => {
    const user = userOf(call, call.body as Credentials)
    return ok({
      ...call.cloud.sessions.open(user.email),
      name: user.name,
      avatarUrl: null,
      avatarThumbnailUrl: null,
      userId: user.id,
      email: user.email,
      currentServerUnixTime: Date.now(),
      roles: ['User'],
      backendServiceURL: `http://${call.headers.host}`,
      region: user.region,
    })
  },
  'POST /api/v1/refresh-token': ({ cloud, body }) => {
    const { refreshToken = '' } = body as { refreshToken?: string }
    return ok(cloud.sessions.renew(refreshToken))
  },
  'POST /api/v1/location-lookup/sign-up': ({ cloud, body }) => {
    const { users } = cloud.world
    const form = body as Record<
      'name' | 'lastName' | 'email' | 'password' | 'regionCode' | 'mobilePhone',
      string | undefined
    >
    const { name, lastName, password, regionCode, mobilePhone } = form
    const email = form.email?.toLowerCase()
    if (!email || !password || !name || !lastName) throw new Refusal(400, 'InvalidValue')
    if (users.has(email)) throw new Refusal(400, 'UserAlreadyExists')
    const region = regionCode === 'EU' ? 'EU' : 'US'
    const id = 60_000 + users.size
    users.set(email, newUser({ id, email, password, name, lastName, region, mobilePhone: mobilePhone ?? null }))
    return ok()
  },
  'POST /api/v1/location-lookup/users/password/reset': ({ cloud, query, body }) => {
    const email = query.get('email') ?? (body as Credentials | undefined)?.email
    if (!email?.includes('@')) throw new Refusal(400, 'InvalidValue')
    if (!cloud.world.users.has(email.toLowerCase())) throw new Refusal(404, 'UserNotFound')
    return ok()
  },
  'DELETE /api/v1/location-lookup/user/passwordconfirmation': call => {
    const { query, cloud } = call
    const { email } = userOf(call, { email: query.get('email') ?? '', password: query.get('password') ?? '' })
    cloud.world.users.delete(email)
    return ok()
  },
} satisfies Family
