import { expect, it } from 'vitest'
import { OptimisticList } from '../../../kernel/optimistic_list'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { BasicCameraPlanModel } from '../../../models/plans/basic_camera_plan_model'
import { EventParticipationModel } from '../../../models/plans/promo_code_model'
import { SubscriptionBloc } from './subscription_bloc'

const plan = BasicCameraPlanModel.parse({
  id: 1,
  name: 'A',
  displayName: 'A',
  prices: [{ duration: 1, price: 8, deviceSubscriptionType: ['SCOUT'], isDefault: true }],
})

it.each([
  ['PercentageDiscount', true],
  ['FreeOfChargeFeature', false],
])('offers no other plan only if a promo code is for the proposed one: %s', async (benefitType, hasNoAlternative) => {
  const code = { promoCodeId: 1, code: 'A', startDate: '', expirationDate: '' }
  const participation = EventParticipationModel.parse({ promoCodes: [{ ...code, benefit: { benefitType, value: 2 } }] })
  const cloud = { send: async () => [participation] as never }
  const plans = { fetchCurrent: async () => undefined }
  const subscriptions = { getBasicCameraPlans: async () => [plan] }
  const devices = { cameras: new OptimisticList<AppCameraModel>(({ id }) => id) }
  const camera = { id: 'a', model: 'other', modelName: 'SCOUT' } as AppCameraModel
  const bloc = new SubscriptionBloc(cloud, plans, subscriptions, devices, camera)
  expect(await bloc.proposal.load()).toMatchObject({ data: { kind: 'new', hasNoAlternative } })
})
