import { expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppFailure } from '../../../kernel/failure'
import type { DependencyGetter } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { PlanCardModel } from '../../../models/plans/plan_card'
import { createCheckoutOperations } from './checkout'

const promoCode = {
  code: 'FREE2',
  startDate: '',
  benefit: { benefitType: 'freeOfCharge', measure: 'months', value: 2 },
}
const refused = new AppFailure('refused', 'no', { status: 400, code: 'PromoCodeExpired' })
const lost = new AppFailure('unreachable', 'the connection broke')

function codesWhen(failures: { readonly promotions?: AppFailure; readonly validation?: AppFailure }) {
  const send = vi.fn(async ({ path }: ApiCall<unknown>) => {
    const isPromotions = path.endsWith('events-participation')
    const failure = isPromotions ? failures.promotions : failures.validation
    if (failure) throw failure
    return isPromotions ? [{ promoCodes: [promoCode] }] : promoCode
  })
  const instances = new Map<unknown, unknown>([[CloudProvider, { send }]])
  const get = (key => instances.get(key)) as DependencyGetter
  const plan = { id: 3, duration: 'monthly', plan: {} } as PlanCardModel
  const cameras = [{ id: 'cam' } as AppCameraModel]
  return createCheckoutOperations(get, { kind: 'plan', plan, cameras, cameraPlanAction: 'subscribe' }).codes()
}

it('applies a device’s promo code unless the server refuses it', async () => {
  expect((await codesWhen({})).planCode).toBe(promoCode)
  expect((await codesWhen({ promotions: refused })).planCode).toBeUndefined()
  expect((await codesWhen({ validation: refused })).planCode).toBeUndefined()
})

it('rejects instead of charging the full price if the promo code couldn’t be loaded', async () => {
  await expect(codesWhen({ promotions: lost })).rejects.toBe(lost)
  await expect(codesWhen({ validation: lost })).rejects.toBe(lost)
})

it('names the devices that keep their live view in a bundle, since its price doesn’t include that', async () => {
  const feature = { featureId: 2, name: 'LiveView', price: 5 }
  const devicePlan = (id: string, features: readonly number[]) => ({
    basicPlan: { features: [feature] },
    featureExtensionSubscription: features,
    cameraPlan: { physicalDeviceIdentifier: id },
  })
  const prices = {
    getBundlePrice: async () => ({ immediatelyPaymentAmount: 21, details: [] }),
    getCameraPlans: async () => [devicePlan('a', [2]), devicePlan('b', [])],
  }
  const get = (() => prices) as unknown as DependencyGetter
  const plan = { id: 4, duration: 'monthly', plan: { bundleInfo: {} }, liveView: feature } as unknown as PlanCardModel
  const cameras = ['a', 'b', 'c'].map(id => ({ id }) as AppCameraModel)
  const checkout = createCheckoutOperations(get, { kind: 'plan', plan, cameras, cameraPlanAction: 'update' })
  const choice = { card: undefined, planCode: undefined, liveViewCode: undefined, packageCount: 1 }
  expect((await checkout.price(choice)).liveViewInBundle).toEqual({ devices: ['a'], monthlyPrice: 5 })
})
