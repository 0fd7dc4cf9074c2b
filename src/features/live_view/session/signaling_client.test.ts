import { expect, it } from 'vitest'
import { createSignedWebSocketUrl } from './signaling_client'

const arn = 'arn:aws:kinesisvideo:us-west-2:123456789012:channel/cam-1/1700000000000'
const credentials = { region: 'us-west-2', accessKey: 'AKIDTEST', secretKey: 'secretKEY/1+2' }
const now = new Date('2024-05-01T12:30:05.999Z')

it('signs the URL of the signaling socket', async () => {
  const endpoint = 'wss://v-1a2b3c4d.kinesisvideo.us-west-2.amazonaws.com'
  const url = new URL(await createSignedWebSocketUrl(endpoint, arn, 'abc0123xyz', credentials, now))
  // The expected signature was calculated with another implementation.
  expect(url.searchParams.get('X-Amz-Signature')).toBe(
    '5ba5d59333ffd5d741c06026839ff497aff8f889965919041fe3dc1c9a0090c5',
  )
  expect(url.host).toBe('v-1a2b3c4d.kinesisvideo.us-west-2.amazonaws.com')
  expect(url.searchParams.has('X-Amz-Security-Token')).toBe(false)
})
