import { expect, it } from 'vitest'
import { parsePushNotificationLink } from './parse_push_link'

it.each([
  ['quarrowcam://media/7?imageGuid=a&hasRecognitions=true', { kind: 'photo', deviceId: '7', guid: 'a' }],
  ['quarrowcam://gallery/7?imageGuid=a', { kind: 'photo', deviceId: '7' }],
  ['quarrowcam://media/7?minCreatedDatetime=x&maxCreatedDatetime=y', { kind: 'photos', from: 'x', until: 'y' }],
  ['quarrowcam://gallery/7?minCreatedDatetime=2026-05-01T05:00:00+02:00', { from: '2026-05-01T05:00:00+02:00' }],
  ['quarrowcam://gallery/7?imageGuid=', { kind: 'photos', from: undefined }],
  ['quarrowcam://liveView/cameras/123?imageGuid=g', { kind: 'liveView', deviceId: '123', guid: 'g' }],
  ['quarrowcam://media/?imageGuid=a', undefined],
  ['quarrowcam://media/%E0%A4%A?imageGuid=a', undefined],
  ['quarrowcam://settings/7', undefined],
  ['https://media/7?imageGuid=a', undefined],
])('%s', (link, expected) => {
  const url = new URL(link)
  const { protocol, hostname, pathname, searchParams } = url
  const inOldBrowser = { protocol, hostname: '', pathname: `//${hostname}${pathname}`, searchParams }
  for (const found of [url, inOldBrowser].map(parsePushNotificationLink)) {
    if (expected) expect(found).toMatchObject(expected)
    else expect(found).toBeUndefined()
  }
})
