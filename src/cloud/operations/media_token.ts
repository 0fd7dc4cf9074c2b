import * as z from 'zod/mini'
import { optional } from '../../models/json'
import { operation } from '../operation'

const MediaTokenExpiryResponse = z.object({
  accessToken: optional(z.string()),
  /** When the token expires, in milliseconds since 1970. */
  expiredUnixTime: optional(z.number()),
})

/** Token for the URLs of photos and videos on the media host. */
export const requestCloudFrontToken = () =>
  operation('POST', '/api/v1/cloudfront-token', {
    body: { useAuthCookie: false },
    responseSchema: MediaTokenExpiryResponse,
  })
