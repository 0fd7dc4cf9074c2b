import { type Call, type Family, ok, ownState, Refusal } from '../family'
import { newUser, type User } from '../world/user'

interface Credentials {
  readonly email?: string
  readonly password?: string
}

/** Number of wrong passwords in a row that locks an account. */
const maxWrongPasswords = 5

const signInState = ownState(() => ({ lastId: 60_000, wrongTries: new Map<User, number>() }))

function userOf(call: Call, { email, password }: Credentials): User {
  if (!email || !password) throw new Refusal(400, 'InvalidValue')
  const { wrongTries } = signInState(call)
  const user = call.cloud.world.users.get(email.toLowerCase())
  if (user?.lock) throw new Refusal(400, user.lock)
  if (user?.password === password) {
    wrongTries.delete(user)
    return user
  }
  const tries = user ? (wrongTries.get(user) ?? 0) + 1 : 0
  if (user) wrongTries.set(user, tries)
  if (user && tries >= maxWrongPasswords) user.lock = 'UserLockedByFailedLogin'
  throw new Refusal(400, 'InvalidUsernameOrPassword')
}

/** The oldest supported version: older apps have to be updated. */
const appVersions = ownState(() => ({ oldest: '6.0.0' }))

/** Sign-in, sign-up and deletion of accounts, through the service that finds the server of a user's region. */
export default {
  /**
   * Returns the oldest supported version of the app. Needs no access token, because the app sends this request at its
   * start.
   */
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
  'POST /api/v1/location-lookup/sign-up': call => {
    const { cloud, body } = call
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
    const id = ++signInState(call).lastId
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
    cloud.sessions.end(email)
    for (const device of cloud.world.devices) device.shares = device.shares.filter(share => share.email !== email)
    return ok()
  },
} satisfies Family
