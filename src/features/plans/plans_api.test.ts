/*
 * Runs the request loop with mocks, once with the user still in place and once after they have
 * moved on.
 */
import { expect, it, vi } from 'vitest'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { requestMediaOrOfferHigherLimit } from './plans_api'

it.each([
  ['offers more photos and repeats the request', true, [[undefined], [true]], 1, []],
  ['only shows a message if the user is doing something else by then', false, [[undefined]], 0, ['Oak Flat']],
])('when the plan’s limit is reached, %s', async (_, isStillHere, expectedRequests, offers, messages) => {
  // Reports a reached limit until it is forced. The mocked page returns 'forced', so the second
  // call gets `true`, resolves to false and ends the loop.
  const sendRequest = vi.fn(async (isForced?: boolean) => !isForced)
  const push = vi.fn(async () => 'forced')
  const showMessage = vi.fn()
  await requestMediaOrOfferHigherLimit(
    { push } as never,
    { rememberPlace: () => () => isStillHere, showMessage },
    { camera: { name: 'Oak Flat' } as AppCameraModel, itemType: 'odVideo', source: 'deviceCard' },
    sendRequest,
  )
  expect([sendRequest.mock.calls, push.mock.calls.length]).toEqual([expectedRequests, offers])
  expect(showMessage.mock.calls.map(([text]) => text)).toEqual(messages.map(name => expect.stringContaining(name)))
})
