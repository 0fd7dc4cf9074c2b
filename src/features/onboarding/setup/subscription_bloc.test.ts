import { expect, it } from 'vitest'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import type { DependencyGetter } from '../../../kernel/scope'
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
  const instances = new Map<unknown, unknown>([
    [CloudProvider, { send: async () => [participation] }],
    [DevicePlansStore, { fetchCurrent: async () => undefined }],
    [SubscriptionsUseCase, { getBasicCameraPlans: async () => [plan] }],
    [LocalCamerasUseCase, { cameras: { records: { value: [] } } }],
  ])
  const camera = { id: 'a', model: 'other', modelName: 'SCOUT' } as AppCameraModel
  const bloc = new SubscriptionBloc((key => instances.get(key)) as DependencyGetter, camera)
  await expect.poll(() => bloc.state.value.data).toMatchObject({ kind: 'new', hasNoAlternative })
})
