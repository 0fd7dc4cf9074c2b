import { expect, test, vi } from 'vitest'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { SettingsChanges } from '../../../domain/devices/settings/settings_changes'
import { LocationUseCase } from '../../../domain/location/location_use_case'
import { DevicePlans } from '../../../domain/plans/device_plans'
import { Purchases } from '../../../domain/plans/purchases'
import { Feedback } from '../../../kernel/feedback'
import { LiveList } from '../../../kernel/live_list'
import { Router } from '../../../kernel/router'
import { Scope } from '../../../kernel/scope'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { OnboardingWay } from '../onboarding_way'
import { SetupBloc } from './setup_bloc'

const record = { id: 'new', cloudId: 1, imei: '1', model: 301, name: 'Creek', email: '' }

interface Moment {
  readonly leads?: boolean
  readonly isOrdered?: boolean
  readonly isPaused?: boolean
}

/** A device that is being set up, and what happens around it. */
function open(more: object, { leads = false, isOrdered = false, isPaused = false }: Moment = {}) {
  const cameras = new LiveList<AppCameraModel>(({ id }) => id)
  cameras.restore([AppCameraModel.parse({ ...record, ...more })])
  const opened: string[] = []
  const push = async ({ path }: { path: string }) => {
    opened.push(path)
    // The user takes each step.
    cameras.change('new', () => ({ lat: 45, lon: -90 }))
    return 'done'
  }
  const dialog = vi.fn<(frame: unknown, question: { title: string }) => Promise<boolean | undefined>>()
  const showMessage = vi.fn<(text: string) => void>()
  const saveRecord = vi.fn(async () => ({ refused: [], isWaiting: true }))
  const home = new Scope('home', undefined, 'home')
    .bind(LocalCamerasUseCase, () => ({ cameras }) as never)
    .bind(Router, () => ({ push }) as never)
    .bind(Feedback, () => ({ dialog, showMessage, forgetMessage: () => {} }) as never)
    .bind(SettingsChanges, () => ({ saveRecord }) as never)
    .bind(LocationUseCase, () => ({ getCurrentLocation: async () => ({ lat: 46, lon: -91, accuracy: 5 }) }) as never)
    .bind(Purchases, () => ({ isPlanOrdered: () => isOrdered }) as never)
    .bind(DevicePlans, () => ({ of: () => ({ data: { plan: isPaused ? {} : undefined } }) }) as never)
    .bind(OnboardingWay, () => ({ isNew: () => false }) as never)
    .bind(DeviceOnboardingAnalyticsUseCase, () => ({ track: vi.fn() }) as never)
  const bloc = new SetupBloc(type => home.get(type), { cameraId: 'new', leads })
  const end = () => {
    bloc.dispose()
    home.dispose()
  }
  return { bloc, opened, dialog, showMessage, saveRecord, end }
}

test.each([
  ['a new device', {}, ['/edit_location', '/onboard/subscription']],
  ['one that was placed before', { lat: 45, lon: -90 }, ['/onboard/subscription']],
  ['one that has it all', { lat: 45, lon: -90, hasSubscription: true }, []],
] as const)('%s is led to what it lacks', async (_, more, expected) => {
  const { bloc, opened, end } = open(more, { leads: true })
  await Promise.all([bloc.begin(), bloc.begin()])
  expect(opened).toEqual(expected)
  end()
})

test.each([
  ['a plan, without which it sends nothing', { isPlanKnown: true }, 'Finish without a plan?'],
  ['a plan, also where it needn’t be placed', { isPlanKnown: true, model: 608 }, 'Finish without a plan?'],
  ['a location', { isPlanKnown: true, hasSubscription: true }, 'Finish without a location?'],
  ['nothing', { isPlanKnown: true, hasSubscription: true, lat: 45, lon: -90 }, undefined],
  ['only the bank’s word', { isPlanKnown: true, lat: 45, lon: -90 }, undefined, { isOrdered: true }],
  ['nothing but a plan that runs', { isPlanKnown: true, lat: 45, lon: -90 }, undefined, { isPaused: true }],
])('who finishes a device that lacks %s hears of it', async (_, more, title, moment: Moment = {}) => {
  const { bloc, dialog, end } = open(more, moment)
  expect(await bloc.mayFinish(['plan', 'place'])).toBe(title === undefined)
  expect(dialog.mock.calls.map(([, question]) => question.title)).toEqual(title ? [title] : [])
  end()
})

test('a device that is placed without a line keeps its place on the phone', async () => {
  const { bloc, saveRecord, showMessage, end } = open({})
  await bloc.placeHere()
  expect(saveRecord).toHaveBeenCalledWith(expect.objectContaining({ id: 'new' }), {
    coordinates: { lat: 46, lon: -91 },
  })
  expect(showMessage.mock.lastCall?.[0]).toContain('isn’t sent yet')
  end()
})
