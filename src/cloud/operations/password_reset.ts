import { operation } from '../operation'

/** The server reads the email from the query, its older versions from the body. */
export const resetPassword = (email: string) =>
  operation('POST', '/api/v1/location-lookup/users/password/reset', {
    host: 'lookup',
    query: { email },
    body: { email },
    // If this sends two emails, both links work.
    ifOutcomeUnknown: 'repeat',
  })
