import { AppFailure } from '../../kernel/failure'
import { serializeUserCountry, type UserCountryModel } from '../../utils/countries'
import { type ApiCall, type ApiCallSender, buildApiPath, defineApiCall } from '../api_call'
import { login } from './session'

export interface SignUpModelEu {
  readonly name: string
  readonly lastName: string
  readonly email: string
  readonly password: string
  readonly regionCode: 'US' | 'EU'
  readonly mobilePhone?: string | undefined
}

export interface UpdateProfileModel {
  readonly name: string
  readonly lastName: string
  /** Null removes the number. */
  readonly mobilePhone: string | null
}

interface ChangePasswordModel {
  readonly currentPassword: string
  readonly newPassword: string
}

/**
 * Checks whether a password is valid. With a wrong password, each check counts as a failed sign-in on the server, so
 * don't call this repeatedly.
 */
async function canSignIn(ask: ApiCallSender, email: string, password: string): Promise<boolean> {
  try {
    await ask(login(email, password))
    return true
  } catch (error) {
    if (AppFailure.from(error).kind === 'refused') return false
    throw error
  }
}

export const signUp = (account: SignUpModelEu): ApiCall<void> =>
  defineApiCall('POST', '/api/v1/location-lookup/sign-up', {
    host: 'lookup',
    body: account,
    ifOutcomeUnknown: ask => canSignIn(ask, account.email, account.password),
    alreadyAppliedCodes: ['UserAlreadyExists'],
  })

export const updateProfile = (changed: UpdateProfileModel) =>
  defineApiCall('PATCH', '/api/v1/user', { body: changed, ifOutcomeUnknown: 'repeat' })

/**
 * Changes the user's password. `wasRight` means that the phone knows that the current password is correct. If the
 * server rejects it nevertheless, the change has probably been applied already.
 */
export const changePassword = (email: string, passwords: ChangePasswordModel, wasRight: boolean): ApiCall<void> =>
  defineApiCall('PUT', '/api/v1/users/password/change', {
    body: passwords,
    ifOutcomeUnknown: async ask => {
      // The response was lost, so find out which password is valid by signing in. Try the old one first: if it's
      // still valid, the server doesn't count a failed sign-in.
      if (wasRight && (await canSignIn(ask, email, passwords.currentPassword))) return false
      return canSignIn(ask, email, passwords.newPassword)
    },
    alreadyAppliedCodes: wasRight ? ['InvalidCurrentPassword'] : [],
  })

/** Tells the server that the user has changed a payment card, so that future charges use the new card details. */
export const notifyPaymentProfileEdited = (cardId: string) =>
  defineApiCall('POST', buildApiPath`/api/v1/user-management/user/payment-profile-edited/${cardId}`, {
    ifOutcomeUnknown: 'repeat',
  })

/** Tells the server the user's country, which determines their taxes, among other things. */
export const sendUserCountry = (country: UserCountryModel) =>
  defineApiCall('POST', '/api/v1/user-management/user/location', { body: serializeUserCountry(country) })
