import { AppFailure } from '../../kernel/failure'
import { type UserCountryModel, userCountryToJson } from '../../utils/countries'
import { type Ask, type Operation, operation, path } from '../operation'
import { login } from './session'

/** What somebody tells of themselves to get an account. */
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
  /** Null takes the number away. */
  readonly mobilePhone: string | null
}

interface ChangePasswordModel {
  readonly currentPassword: string
  readonly newPassword: string
}

/** A password that lets its owner in has arrived. To the cloud each other one is a failed try: nobody asks for long. */
async function letsIn(ask: Ask, email: string, password: string): Promise<boolean> {
  try {
    await ask(login(email, password))
    return true
  } catch (error) {
    if (AppFailure.from(error).kind === 'refused') return false
    throw error
  }
}

export const signUp = (account: SignUpModelEu): Operation<void> =>
  operation('POST', '/api/v1/location-lookup/sign-up', {
    host: 'lookup',
    body: account,
    ifUnclear: ask => letsIn(ask, account.email, account.password),
    doneAlready: ['UserAlreadyExists'],
  })

export const updateProfile = (changed: UpdateProfileModel) =>
  operation('PATCH', '/api/v1/user', { body: changed, ifUnclear: 'repeat' })

/** `wasRight`: as far as the phone knows the present password is the right one, and a no to it may mean that it has changed. */
export const changePassword = (email: string, passwords: ChangePasswordModel, wasRight: boolean): Operation<void> =>
  operation('PUT', '/api/v1/users/password/change', {
    body: passwords,
    ifUnclear: async ask => {
      // As long as nothing has changed it costs no failed try, however often the line breaks.
      if (wasRight && (await letsIn(ask, email, passwords.currentPassword))) return false
      return letsIn(ask, email, passwords.newPassword)
    },
    doneAlready: wasRight ? ['InvalidCurrentPassword'] : [],
  })

/** The bank's data of a card were replaced: what is charged from now on goes to the new ones. */
export const notifyPaymentProfileEdited = (cardId: string) =>
  operation('POST', path`/api/v1/user-management/user/payment-profile-edited/${cardId}`, { ifUnclear: 'repeat' })

/** Some countries have rules of their own, for taxes above all. */
export const sendUserCountry = (country: UserCountryModel) =>
  operation('POST', '/api/v1/user-management/user/location', { body: userCountryToJson(country) })
