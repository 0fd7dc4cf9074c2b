import { expect, it } from 'vitest'
import { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'
import { getCanceledPlanName, getUpcomingPlanName } from './upcoming_plan'

it.each([
  ['the same plan', 3, {}, undefined],
  ['another plan', 1, {}, 'Plan 1'],
  ['the same plan with monthly billing', 3, { prolongationDuration: 1 }, 'Plan 3, billed every month'],
])('names the plan that follows a yearly one only if it differs: %s', (_, id, more, name) => {
  const plan = CameraPlanModel.parse({ cameraPlan: { basicSubscriptionId: 3, duration: 12, ...more } })
  const upcoming = BasicCameraPlanModel.parse({ id, name: '', displayName: `Plan ${id}` })
  expect(getUpcomingPlanName(plan, upcoming)).toBe(name)
})

it.each([
  ['the server has canceled the change', {}, 'Plan 1'],
  ['the change is still planned', { prolongationBasicSubscriptionId: 1 }, undefined],
  ['the device has already changed', { basicSubscriptionId: 1 }, undefined],
  ['the user has canceled the pause', { status: 'Active' }, undefined],
])('names the plan that won’t follow anymore: %s', (_, more, name) => {
  const paused = { basicSubscriptionId: 3, status: 'ExpiringActive' }
  const parse = (changes: object) => CameraPlanModel.parse({ cameraPlan: { ...paused, ...changes } })
  const upcoming = BasicCameraPlanModel.parse({ id: 1, name: '', displayName: 'Plan 1' })
  const previous = { plan: parse({ prolongationBasicSubscriptionId: 1 }), upcoming }
  expect(getCanceledPlanName(previous, { plan: parse(more), upcoming: undefined })).toBe(name)
})
