import { expect, it } from 'vitest'
import { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'
import { getUpcomingPlanName } from './upcoming_plan'

it.each([
  ['the same plan', 3, {}, undefined],
  ['another plan', 1, {}, 'Plan 1'],
  ['the same plan with monthly billing', 3, { prolongationDuration: 1 }, 'Plan 3, billed every month'],
])('names the plan that follows a yearly one only if it differs: %s', (_, id, more, name) => {
  const plan = CameraPlanModel.parse({ cameraPlan: { basicSubscriptionId: 3, duration: 12, ...more } })
  const upcoming = BasicCameraPlanModel.parse({ id, name: '', displayName: `Plan ${id}` })
  expect(getUpcomingPlanName(plan, upcoming)).toBe(name)
})
