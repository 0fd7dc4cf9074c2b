import { expect, it, vi } from 'vitest'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { DependencyGetter } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { tabBarItem } from './tab_bar_item'

const shared = { model: 608, isForeign: true, subscription: {}, isPlanKnown: true } as AppCameraModel

it.each([
  ['the devices aren’t loaded yet', undefined, true],
  ['a plan isn’t loaded yet', [{ ...shared, isForeign: false, subscription: undefined, isPlanKnown: false }], true],
  ['only a shared camera has a plan', [shared], false],
] as const)('opens the forecast or explains what is missing if %s', async (_, value, opens) => {
  const [navigate, dialog, track] = [vi.fn(), vi.fn(async () => 'read'), vi.fn()]
  const instances = new Map<unknown, unknown>([
    [Router, { navigate }],
    [Feedback, { dialog }],
    [AnalyticsUseCase, { track }],
    [LocalCamerasUseCase, { cameras: { records: { value } } }],
  ])
  tabBarItem.open((key => instances.get(key)) as DependencyGetter)
  await waitForPendingPromises()
  expect([navigate.mock.calls.length, dialog.mock.calls.length]).toEqual(opens ? [1, 0] : [0, 1])
  expect(track.mock.calls).toEqual(opens ? [] : [['Vovariri_Active Camera Required_Ok']])
})
