import * as z from 'zod/mini'
import { createOptionalSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

const MediaTokenExpiryResponse = z.object({
  accessToken: createOptionalSchema(z.string()),
  /** When the token expires, in milliseconds since 1970. */
  expiredUnixTime: createOptionalSchema(z.number()),
})

/** Token for the URLs of photos and videos on the media host. */
export const requestCloudFrontToken = () =>
  defineApiCall('POST', '/api/v1/cloudfront-token', {
    body: { useAuthCookie: false },
    responseSchema: MediaTokenExpiryResponse,
  })
