import { afterAll, beforeAll, expect, it } from 'vitest'
import * as calls from '../src/cloud/api_calls/map_markers_lines_and_areas'
import { login } from '../src/cloud/api_calls/session'
import { HttpClient } from '../src/cloud/http_client'
import { allMapObjectsFilter } from '../src/models/map_objects/map_object_categories'
import { accounts, password } from './accounts'
import { startCloud } from './start_cloud'

let local: Awaited<ReturnType<typeof startCloud>>
let cloud: HttpClient

beforeAll(async () => {
  local = await startCloud()
  cloud = new HttpClient(() => local.url)
  cloud.accessToken = (await cloud.send(login(accounts.cabin.email, password))).accessToken
})
afterAll(() => local.stop())

it('gives a changed marker a new id, and serves its photo by a signed link', async () => {
  const { markers, mapTools } = await cloud.send(calls.filterMapObjects(allMapObjectsFilter))
  const [marker] = markers
  if (!marker) throw new Error('no markers')
  expect(mapTools.map(({ shape }) => shape[0]?.length)).toEqual([3, 5, 4])
  const [photo] = await cloud.send(calls.uploadMarkerImage(new File(['jpeg'], 'buck.jpg', { type: 'image/jpeg' })))
  if (!photo) throw new Error('no photo')
  const advancedInfo = { ...marker.advancedInfo, imageInfo: [photo] } as typeof marker.advancedInfo
  const changed = await cloud.send(calls.updateMarker({ ...marker, name: 'Moved', advancedInfo }, () => false))
  const { name, advancedInfo: info } = await cloud.send(calls.getMarker(changed?.markerId ?? ''))
  expect([name, info?.imageInfo.length, changed?.markerId === marker.markerId]).toEqual(['Moved', 1, false])
  const file = await fetch(info?.imageInfo[0]?.imagePreSignedURL ?? '')
  expect([await file.text(), file.headers.get('content-type')]).toEqual(['jpeg', 'image/jpeg'])
})

it('returns the soils of an area', async () => {
  const { mapTools } = await cloud.send(calls.filterMapObjects({ categories: ['MapTools_Area'] }))
  const { soils } = await cloud.send(calls.getMapToolSoilData(mapTools[0]?.markerId ?? ''))
  expect(soils.map(({ wkt }) => wkt.length)).toEqual([1, 1, 1])
})

it('finds objects created in the last minute of a filter’s period', async () => {
  const { markers } = await cloud.send(calls.filterMapObjects(allMapObjectsFilter))
  const created = markers[0] && (await cloud.send(calls.createMarker({ ...markers[0], name: 'New' }, () => false)))
  const to = Temporal.Now.plainDateTimeISO().toString({ smallestUnit: 'minute' })
  const found = await cloud.send(calls.filterMapObjects({ ...allMapObjectsFilter, to }))
  expect(found.markers.map(({ markerId }) => markerId)).toContain(created?.markerId)
})
