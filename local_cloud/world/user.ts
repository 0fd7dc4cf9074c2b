export interface Group {
  readonly id: number
  name: string
  /** Physical identifiers of the devices in the group, in the order in which the app shows them. */
  devices: string[]
}

export interface User {
  readonly id: number
  readonly email: string
  readonly region: 'US' | 'EU'
  readonly registeredAt: number
  /** The error code that every sign-in returns if the account is locked. */
  lock?: 'UserLockedByFailedLogin' | 'UserLockedByAdmin'
  password: string
  name: string
  lastName: string
  mobilePhone: string | null
  groups: Group[]
  /** Positions in the list of cameras, by device id. */
  readonly order: Map<number, number>
  hasPushNotifications: boolean
}

type NewUser = Pick<User, 'id' | 'email' | 'password' | 'name' | 'lastName'> & Partial<User>

export const newUser = (user: NewUser): User => ({
  region: 'US',
  registeredAt: Date.now(),
  mobilePhone: null,
  groups: [],
  order: new Map(),
  hasPushNotifications: true,
  ...user,
})

export const userToJson = ({ id, email, name }: User) => ({ email, name, userId: id })
