/** Of the app that the journeys drive and its cloud: not those of `npm start`, which may go on beside them. */
export const ports = {
  app: process.env.APP_PORT ?? '4420',
  cloud: process.env.CLOUD_PORT ?? '4421',
  media: process.env.MEDIA_PORT ?? '4422',
}
