import { defineApiCall } from '../api_call'

/**
 * Sends the user a link for a new password. The request contains the email address twice, since older versions of the
 * server read it from the body instead of the query.
 */
export const resetPassword = (email: string) =>
  defineApiCall('POST', '/api/v1/location-lookup/users/password/reset', {
    host: 'lookup',
    query: { email },
    body: { email },
    // This can be repeated safely: if the user gets two emails, both links work.
    ifOutcomeUnknown: 'repeat',
  })
