/*
 * Opens a link to a shared marker through the first deep link handler, with stubs for the services
 * it looks up. Both cases have no devices, so the refresh result decides: a failed list has to end
 * in `showFailure`, a loaded but empty one in the dialog about the missing camera.
 */
import { expect, it, vi } from 'vitest'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { deepLinkHandlers } from './deep_link_handlers'
import { mapObjectTexts } from './objects/objects_texts'

const down = new AppFailure('unreachable', 'on purpose')

it.each([
  ['can’t be loaded', { status: 'failed', error: down }, undefined, []],
  ['are loaded, and there are none', { status: 'ready' }, [], [mapObjectTexts.noCamera]],
])('says that a shared marker needs a camera only if the devices %s', async (_, list, devices, dialogs) => {
  const feedback = {
    whileLoading: (work: Promise<unknown>) => work,
    dialog: vi.fn(),
    showFailure: vi.fn(),
  }
  const dependencies = new Map<unknown, unknown>([
    [Feedback, feedback],
    [Gatekeeper, { isOn: () => true }],
    [CamerasBloc, { request: { refresh: async () => list } }],
    [LocalCamerasUseCase, { cameras: { records: { value: devices } } }],
  ])
  const [handler] = deepLinkHandlers
  // The ID `7` has no `MapTools` prefix, so the link counts as a marker, for which a camera
  // without a plan would do.
  await handler?.open(
    ((provided: unknown) => dependencies.get(provided)) as never,
    { markerId: '7', ownerId: 1 },
    {} as never,
  )
  expect(feedback.dialog.mock.calls.map(([, text]) => text)).toEqual(dialogs)
  expect(feedback.showFailure).toHaveBeenCalledTimes(dialogs.length === 0 ? 1 : 0)
})
