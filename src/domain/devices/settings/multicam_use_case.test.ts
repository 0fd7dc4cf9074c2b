import { beforeEach, expect, it } from 'vitest'
import type { Operation } from '../../../cloud/operation'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { MulticamUseCase } from './multicam_use_case'

const camera = (name: string, more = {}) =>
  AppCameraModel.parse({ id: name, cloudId: 1, imei: '1', model: 503, name, email: '', hasSubscription: true, ...more })

const source = camera('source')
const records = [
  source,
  camera('lite'),
  camera('smart'),
  camera('feeder', { model: 527 }),
  camera('without plan', { hasSubscription: false }),
  camera('only to look at', { isForeign: true, myAccessRights: 'viewOnly' }),
  camera('unknown to the cloud'),
]
const toldOf = { lite: 'lite', smart: 'smart' }

let asked: unknown
let sent: Record<string, { settings: Record<string, unknown> }> | undefined

const cloud = {
  async send({ method, body, answer }: Operation<unknown>) {
    if (method === 'PUT') {
      sent = body as typeof sent
      return answer?.parse([{ physicalIdentifier: 'lite' }])
    }
    asked = body
    const deviceSettings = Object.entries(toldOf).map(([id, falseTrigger]) => ({
      physicalDeviceIdentifier: id,
      deviceSettings: [
        {
          status: 'Applied',
          values: Object.entries({ falseTrigger, buckSpot: false }).map(([key, value]) => ({ key, value })),
        },
      ],
    }))
    return answer?.parse({ deviceSettings })
  },
}
const multicam = new MulticamUseCase(
  cloud as never,
  { cameras: { records: { value: records } } } as never,
  new Gatekeeper(),
)

beforeEach(() => {
  sent = undefined
})

it('offers the cameras that the user may change and the cloud tells of', async () => {
  const found = await multicam.getDeviceListSettings(source)
  expect(asked).toEqual(['lite', 'smart', 'unknown to the cloud'])
  expect(found.map(each => each.camera.name)).toEqual(['lite', 'smart'])
})

it('writes to those that differ, with what goes along, and tells who refused', async () => {
  const found = await multicam.getDeviceListSettings(source)
  expect(await multicam.copy({ falseTrigger: 'smart' }, found)).toEqual(['lite'])
  expect(Object.keys(sent ?? {})).toEqual(['lite'])

  await multicam.copy({ buckSpot: true }, found)
  expect(sent?.lite?.settings).toMatchObject({ buckSpot: true, falseTrigger: 'smart' })

  sent = undefined
  expect(await multicam.copy({ buckSpot: false }, found)).toEqual([])
  expect(sent).toBeUndefined()
})
