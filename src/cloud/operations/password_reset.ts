import { operation } from '../operation'

/** The cloud reads the address from the query, its older versions from the body. */
export const resetPassword = (email: string) =>
  operation('POST', '/api/v1/location-lookup/users/password/reset', {
    host: 'lookup',
    query: { email },
    body: { email },
    // Who gets two letters can use either.
    ifUnclear: 'repeat',
  })
