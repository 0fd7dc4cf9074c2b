import { expect, it } from 'vitest'
import type { ApiCall } from '../../../../cloud/api_call'
import { Gatekeeper } from '../../../../diagnostics/feature_flags/gatekeeper'
import { AppCameraModel } from '../../../../models/camera/app_camera_model'
import type { Settings } from '../settings'
import { MulticamUseCase } from './multicam_use_case'

const camera = (name: string, more = {}) =>
  AppCameraModel.parse({ id: name, cloudId: 1, imei: '1', model: 503, name, email: '', hasSubscription: true, ...more })

const source = camera('source')
const records = [
  source,
  camera('lite'),
  // A shared camera whose plan isn't loaded yet.
  camera('smart', { isForeign: true, myAccessRights: 'fullRights', hasSubscription: false }),
  camera('feeder', { model: 527 }),
  camera('without plan', { isPlanKnown: true, hasSubscription: false }),
  camera('only to look at', { isForeign: true, myAccessRights: 'viewOnly' }),
  camera('unknown to the cloud'),
]
const falseTriggers = { lite: 'lite', smart: 'smart' }

let requestedIds: unknown

const cloud = {
  async send({ body, responseSchema }: ApiCall<unknown>) {
    requestedIds = body
    const deviceSettings = Object.entries(falseTriggers).map(([id, falseTrigger]) => ({
      physicalDeviceIdentifier: id,
      deviceSettings: [
        {
          status: 'Applied',
          values: Object.entries({ falseTrigger, buckSpot: false }).map(([key, value]) => ({ key, value })),
        },
      ],
    }))
    return responseSchema?.parse({ deviceSettings })
  },
}
const multicam = new MulticamUseCase(
  cloud as never,
  { cameras: { records: { value: records } } } as never,
  new Gatekeeper(),
)

it('offers cameras that the user may change and whose settings the server returns', async () => {
  const found = await multicam.getDeviceListSettings(source)
  expect(requestedIds).toEqual(['lite', 'smart', 'unknown to the cloud'])
  expect(found.map(each => each.camera.name)).toEqual(['lite', 'smart'])
})

it('says which cameras a setting can’t be copied to, and why', async () => {
  const found = await multicam.getDeviceListSettings(source)
  const of = (setting: Settings) => {
    const { matching, excluded } = multicam.copyTargets(
      setting,
      { camera: source, settings: { buckSpot: true } },
      found,
    )
    const reasons = Object.fromEntries(excluded.map(({ camera, reason }) => [camera.name, reason]))
    return { matching: matching.map(({ camera }) => camera.name), reasons }
  }
  const always = {
    'without plan': 'noPlan',
    'only to look at': 'notAllowed',
    'unknown to the cloud': 'unknownSettings',
  }
  expect(of('falseTrigger')).toEqual({ matching: [], reasons: { ...always, lite: 'noSetting', smart: 'noSetting' } })
  expect(of('buckSpot')).toEqual({ matching: ['lite', 'smart'], reasons: always })
})
