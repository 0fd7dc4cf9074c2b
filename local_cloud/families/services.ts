import { forUsers, ok } from '../family'

/** What the cloud does beside devices and pictures. */
export default forUsers({
  'POST /api/v1/cloudfront-token': ({ cloud, user }) =>
    ok({ ...cloud.sessions.openMedia(user.email), userId: user.id, email: user.email }),
  // No addresses of others: the app's own map defaults count.
  'GET /api/v1/configurator-service/parameters': () => ok({ maps: {}, thirdParties: {} }),
  'PUT /api/v1/user-feedback': () => ok(),
  'POST /api/v1/customer-metrics': () => ok(),
  'POST /api/v1/upload-debug-log': () => ok(),
})
