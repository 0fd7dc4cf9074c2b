/**
 * The password of all accounts of the local cloud. It isn't a secret, since the accounts only contain example data.
 */
export const password = 'Whitetail#1'

export const accounts = {
  cabin: { email: 'hannah@example.com', about: '3 devices, a few hundred photos' },
  ranch: { email: 'walt@example.com', about: '60 devices in groups, 20,000 photos and videos' },
  europe: { email: 'jonas@example.com', about: 'EU region, 4 devices' },
  locked: { email: 'locked@example.com', about: 'locked after too many wrong passwords' },
  lockedByAdmin: { email: 'blocked@example.com', about: 'locked by the support' },
} as const
