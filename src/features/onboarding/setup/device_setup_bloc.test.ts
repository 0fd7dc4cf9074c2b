import { expect, test, vi } from 'vitest'
import { OptimisticList } from '../../../kernel/optimistic_list'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { PhoneLocation } from '../../../platform/phone_location_sensor'
import { DeviceSetupBloc, getPlanStepState } from './device_setup_bloc'

const record = { id: 'new', cloudId: 1, imei: '1', model: 301, name: 'Creek', email: '' }

interface SetUpOptions {
  readonly opensMissingSteps?: boolean
  readonly isOrdered?: boolean
  readonly isPaused?: boolean
  readonly isPhoneFull?: boolean
}

/** Creates a `DeviceSetupBloc` for a new device, with fake dependencies. */
function open(more: object, options: SetUpOptions = {}) {
  const { opensMissingSteps = false, isOrdered = false, isPaused = false, isPhoneFull = false } = options
  const cameras = new OptimisticList<AppCameraModel>(({ id }) => id)
  cameras.setCached([AppCameraModel.parse({ ...record, ...more })])
  const opened: string[] = []
  const push = async ({ path }: { path: string }) => {
    opened.push(path)
    // Simulates a user who completes each step.
    cameras.change('new', () => ({ lat: 45, lon: -90 }))
    return 'done'
  }
  const dialog = vi.fn<(frame: unknown, question: { title: string }) => Promise<boolean | undefined>>()
  const showMessage = vi.fn<(text: string) => void>()
  let reportExactLocation = (_: PhoneLocation) => {}
  const exactLocation = new Promise<PhoneLocation>(resolve => {
    reportExactLocation = resolve
  })
  const save = vi.fn(async () => ({ refused: [], isWaiting: true }))
  const services = {
    devices: { cameras },
    onboarding: { usesNewFlow: () => false },
    analytics: { track: () => {} },
    plans: { of: () => ({ data: { plan: isPaused ? { cameraPlan: { status: 'reactivation' } } : undefined } }) },
    purchases: { isPlanOrdered: () => isOrdered },
    location: {
      status: { value: 'permissionGranted' },
      getCurrentLocation: async () => ({ lat: 46.008, lon: -91, accuracy: 1400 }),
      waitForExactLocation: () => exactLocation,
    },
    detailsChanges: { save },
    waitingChanges: { isStored: { value: !isPhoneFull } },
    feedback: { dialog, showMessage, clearMessage: () => {}, rememberPlace: () => () => true },
    router: { push },
  }
  const bloc = new DeviceSetupBloc(services as never, { cameraId: 'new', opensMissingSteps })
  return { bloc, opened, dialog, showMessage, save, reportExactLocation }
}

test.each([
  ['a new device', {}, ['/edit_location', '/onboard/subscription']],
  ['a device with a location', { lat: 45, lon: -90 }, ['/onboard/subscription']],
  ['a complete device', { lat: 45, lon: -90, hasSubscription: true }, []],
] as const)('opens the missing steps for %s', async (_, more, expected) => {
  const { bloc, opened } = open(more, { opensMissingSteps: true })
  await Promise.all([bloc.begin(), bloc.begin()])
  expect(opened).toEqual(expected)
})

test.each([
  ['no plan and no location', { isPlanKnown: true }, 'Finish without a plan?'],
  ['no plan, and a model that needs no location', { isPlanKnown: true, model: 608 }, 'Finish without a plan?'],
  ['no location', { isPlanKnown: true, hasSubscription: true }, 'Finish without a location?'],
  ['plan and location', { isPlanKnown: true, hasSubscription: true, lat: 45, lon: -90 }, undefined],
  ['an unconfirmed payment', { isPlanKnown: true, lat: 45, lon: -90 }, undefined, { isOrdered: true }],
  ['a paused plan', { isPlanKnown: true, lat: 45, lon: -90 }, undefined, { isPaused: true }],
])(
  'before the setup of a device with %s is finished, asks only if something is missing',
  async (_, more, title, options: SetUpOptions = {}) => {
    const { bloc, dialog } = open(more, options)
    expect(await bloc.confirmFinish(['plan', 'place'])).toBe(title === undefined)
    expect(dialog.mock.calls.map(([, question]) => question.title)).toEqual(title ? [title] : [])
  },
)

test.each([
  ['the device wasn’t reloaded after the payment', false, 'active', 'done'],
  ['the plan wasn’t reloaded after the payment', true, undefined, 'done'],
  ['the plan was paused, and wasn’t reloaded after the payment', true, 'reactivation', 'done'],
  ['the last bill is unpaid', false, 'activeNotPaid', 'done'],
  ['the plan is paused', false, 'reactivation', 'paused'],
  ['there is no plan', false, undefined, 'missing'],
] as const)('shows the plan correctly if %s', (_, hasSubscription, status, state) => {
  const plan = status && CameraPlanModel.parse({ cameraPlan: { status } })
  expect(getPlanStepState({ hasSubscription }, plan, false)).toBe(state)
})

test.each([
  [false, 'The app keeps trying'],
  [true, 'Keep the app open'],
])('sends a location later if there is no connection. Phone is full: %s', async (isPhoneFull, message) => {
  const { bloc, save, showMessage, reportExactLocation } = open({}, { isPhoneFull })
  reportExactLocation({ lat: 46, lon: -91, accuracy: 5 })
  await bloc.setToPhoneLocation()
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ id: 'new' }), {
    coordinates: { lat: 46, lon: -91 },
  })
  expect(showMessage.mock.lastCall?.[0]).toContain(message)
})

test('doesn’t save a rough location, or one that is found after the user has opened the map', async () => {
  const indoors = open({})
  indoors.reportExactLocation({ lat: 46.008, lon: -91, accuracy: 1400 })
  await indoors.bloc.setToPhoneLocation()
  expect(indoors.showMessage.mock.lastCall?.[0]).toContain('Set the location on the map')
  const impatient = open({})
  const search = impatient.bloc.setToPhoneLocation()
  await impatient.bloc.openStep('place')
  impatient.reportExactLocation({ lat: 46, lon: -91, accuracy: 5 })
  await search
  expect(impatient.showMessage).not.toHaveBeenCalled()
  for (const { save } of [indoors, impatient]) expect(save).not.toHaveBeenCalled()
})
