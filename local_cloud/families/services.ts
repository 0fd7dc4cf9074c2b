import { forUsers, ok, Refusal } from '../family'
import { devicesNamed } from './devices'

/** What the cloud does beside devices and pictures. */
export default forUsers({
  'POST /api/v1/cloudfront-token': ({ cloud, user }) =>
    ok({ ...cloud.sessions.openMedia(user.email), userId: user.id, email: user.email }),
  // Lidar and the satellite's months come from the app's own addresses.
  'GET /api/v1/configurator-service/parameters': ({ headers }) => {
    const land = `http://${headers.host}/land`
    const query = (kind: string) => `${land}/api/v4/${kind}/?fmt=wkt&a=1.5`
    const maps = {
      hunting_lands: { url: 'mapbox://styles/plotvane/ckvtx3inh277y15mvduulmuuk', query: query('hunt') },
      public_lands: { url: 'mapbox://styles/plotvane/clar5gqfr004214pk3z9nszhh', query: query('padus') },
      private_lands: { url: `${land}/styles/parcels/`, query: query('parcel_tessend') },
    }
    const thirdParties = { skyhall: { url: `http://${headers.host}/weather-gateway`, key: 'local-weather-key' } }
    return ok({ maps, thirdParties })
  },
  /** It is asked for with a report of one of the user's devices, and wanted once. */
  'PUT /api/v1/user-feedback': call => {
    const asking = devicesNamed(call).filter(({ reports }) => reports.delete('FeedbackRequired'))
    if (asking.length === 0) throw new Refusal(400, 'UserFeedbackNotExpected')
    return ok()
  },
  'POST /api/v1/customer-metrics': () => ok(),
  'POST /api/v1/upload-debug-log': () => ok(),
})
