import { describe, expect, it } from 'vitest'
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import type {
  AddPaymentCardAnalyticsStep,
  PlanPurchaseAnalyticsStep,
  PlanPurchaseForAnalytics,
} from '../../domain/plans/purchase_reporters'
import type { ActivationModel, WayToResumeSetup } from '../../models/camera/device_activation_model'
import type { PlanCardModel } from '../../models/plans/plan_card'
import { DeviceOnboardingAnalyticsUseCase } from './onboarding_analytics'
import { getDeviceReplacementPurchaseEventName } from './replacement/replacement_analytics'

const card = { duration: 'annual', displayName: 'Premium' } as PlanCardModel
const live = { ...card, liveView: { featureId: 2 } } as PlanCardModel
const plain: PlanPurchaseForAnalytics = { card }
const without: PlanPurchaseForAnalytics = { card: live, hasLiveView: false }
const included: PlanPurchaseForAnalytics = { card: live, hasLiveView: true }

function setUp(activationMode: WayToResumeSetup | 'onboard', isNewFlow: boolean) {
  const names: string[] = []
  const events: (readonly [string, object])[] = []
  const track = (name: string, { 'IMEI Number': _, 'Device Type': __, ...properties }: AnalyticsProperties = {}) => {
    names.push(name)
    events.push([name, properties])
  }
  const flags = { isOn: () => isNewFlow }
  const analytics = new DeviceOnboardingAnalyticsUseCase({ track }, flags)
  analytics.begin({ activationMode, isManualEntry: false } as ActivationModel)
  return { analytics, names, events }
}

describe('a plan bought while a device is set up', () => {
  it.each<[PlanPurchaseAnalyticsStep, PlanPurchaseForAnalytics, string]>([
    ['Confirm', without, 'Subscription without Live View_Confirm'],
    ['Failed', plain, 'Subscription Failed'],
    ['Failed_Try Again', plain, 'Subscription Failed_Try Again'],
    ['Failed', without, 'Subscription without Live View_Failed'],
    ['Promocode_Apply', plain, 'Subscription_Promocode Apply'],
    ['Promocode_Remove', plain, 'Subscription_Promocode_Remove'],
    ['Promocode_Remove', included, 'Subscription with Live View_Promocode_Removed'],
    ['Offer', included, 'Subscription with Live View'],
  ])('%s: has its own event name in the new flow', (step, choice, name) => {
    const { analytics, names } = setUp('onboard', true)
    expect(analytics.reportStep(step, choice)).toBe(true)
    expect(names).toEqual([name])
  })

  it.each<[WayToResumeSetup | 'onboard', PlanPurchaseAnalyticsStep, PlanPurchaseForAnalytics, string[], boolean]>([
    ['onboard', 'Confirm', plain, [], false],
    ['onboard', 'Success', plain, ['Scan QR Device Onboarding - Subscription_success'], false],
    [
      'onboard',
      'Success',
      included,
      [
        'Scan QR Device Onboarding - Subscription_success',
        'Scan QR Camera Onboarding - Subscription and Live View_success',
      ],
      false,
    ],
    ['onboard', 'Promocode_Success', plain, [], true],
    ['onboardResumeActivation', 'Success', plain, ['Resume Activation_Success'], false],
    [
      'onboardResumeContinueActivation',
      'Success',
      included,
      ['Continue Activation_Subscription and Live view Selected_Success'],
      false,
    ],
    [
      'onboardResumeActivation',
      'Promocode_Success',
      without,
      ['Resume Activation_Subscription_Live View Not Selected_Promocode_Success'],
      true,
    ],
    ['onboardResumeContinueActivation', 'Promocode_Success', without, [], true],
  ])('%s, %s %o: has the right event names in the old flow', (mode, step, choice, expected, isAll) => {
    const { analytics, names } = setUp(mode, false)
    expect(analytics.reportStep(step, choice)).toBe(isAll)
    expect(names).toEqual(expected)
  })

  it('names the plan that couldn’t be bought only in the old flow', () => {
    const eventOf = (isNewFlow: boolean) => {
      const { analytics, events } = setUp('onboard', isNewFlow)
      analytics.reportStep('Failed', plain)
      return events[0]?.[1]
    }
    expect(eventOf(false)).toEqual({ 'Plan Selected': 'annual Premium' })
    expect(eventOf(true)).not.toHaveProperty('Plan Selected')
  })

  const source = { Source: 'Device Card' }
  const newFlow = { 'Flow Type': 'Scan QR', 'Onboarding Type': 'New Device' }
  it.each<
    [
      WayToResumeSetup | 'onboard',
      boolean,
      AddPaymentCardAnalyticsStep,
      'first' | 'other',
      (readonly [string, object])[],
    ]
  >([
    [
      'onboardResumeAddToQuarrowCam',
      false,
      'Success',
      'first',
      [
        ['Add to Quarrow Cam_Subscription_Add Method of Payment_Add Card_Save', { 'Add Card Status': 'Success' }],
        ['Add to Quarrow Cam_Subscription_Add Method of Payment_Success', source],
      ],
    ],
    [
      'onboardResumeContinueActivation',
      false,
      'Failed',
      'other',
      [
        ['Continue Activation_Subscription_Update Method of Payment_Save', source],
        ['Continue Activation_Subscription_Update Method of Payment_Save_Failed', source],
      ],
    ],
    ['onboardResumeAddToQuarrowCam', false, 'agreed', 'other', [['Update Payment Method_Update', source]]],
    [
      'onboardResumeContinueActivation',
      false,
      'declined',
      'first',
      [['Continue Activation_Subscription_Setup Payment_Cancel', {}]],
    ],
    [
      'onboardResumeActivation',
      true,
      'agreed',
      'first',
      [['Setup Payment_Add Card', { 'Flow Type': 'Resume Activation', 'Onboarding Type': 'New Device' }]],
    ],
    [
      'onboard',
      true,
      'Success',
      'first',
      [
        ['Setup Payment_Add Card_Save', { ...newFlow, 'Add Card Status': 'Success' }],
        ['Setup Payment_Add Card_Success', newFlow],
      ],
    ],
    ['onboard', false, 'asked', 'other', [['Scan QR Device Onboarding - Subscription_Setup Payment', {}]]],
  ])('%s, new flow: %s: tracks %s for the %s payment card', (mode, isNewFlow, step, card, expected) => {
    const { analytics, events } = setUp(mode, isNewFlow)
    expect(analytics.reportCard(step, card === 'first')).toBe(mode !== 'onboard' || isNewFlow || card === 'first')
    expect(events).toEqual(expected)
  })

  it('tracks the end of the setup for a resumed plan, but leaves a new plan to the general events', () => {
    const { analytics, names } = setUp('onboard', true)
    expect(analytics.reportStep('Completed', { ...plain, isResumed: true })).toBe(true)
    expect(analytics.reportStep('Completed', plain)).toBe(false)
    expect(names).toEqual(['Onboarding_Completed'])
  })

  it.each<[WayToResumeSetup | 'onboard', boolean, string | undefined]>([
    ['onboard', true, 'Promocode success'],
    ['onboard', false, 'Promocode failed'],
    ['onboardResumeActivation', true, undefined],
  ])('%s, code accepted: %s: tracks the result of a promo code in the old flow', (mode, isCodeAccepted, action) => {
    const { analytics, events } = setUp(mode, false)
    analytics.reportStep('Promocode_Apply', { card, isCodeAccepted })
    const properties = { Source: 'Device Card', ...(action && { Action: action }) }
    expect(events).toEqual([[expect.any(String), properties]])
  })

  it.each<[WayToResumeSetup | 'onboard', boolean, string[]]>([
    ['onboardResumeAddToQuarrowCam', true, ['Subscription_Yearly']],
    ['onboardResumeAddToQuarrowCam', false, ['Add to Quarrow Cam_Subscription_Yearly']],
    ['onboardResumeActivation', false, ['Resume Activation_Subscription_Yearly']],
    ['onboard', true, []],
  ])('%s, new flow: %s: tracks either the opened tab or the chosen plan, never both', (mode, isNewFlow, expected) => {
    const { analytics, names } = setUp(mode, isNewFlow)
    analytics.reportStep('Yearly Tab', {})
    analytics.reportStep('Yearly', plain)
    expect(names).toEqual(expected)
  })

  it('tracks the first payment card with the name of the device card’s button', () => {
    const { analytics, names } = setUp('onboardResumeAddToQuarrowCam', false)
    expect(analytics.reportCard('Success', true)).toBe(true)
    expect(names).toEqual([
      'Add to Quarrow Cam_Subscription_Add Method of Payment_Add Card_Save',
      'Add to Quarrow Cam_Subscription_Add Method of Payment_Success',
    ])
  })
})

it.each([
  ['Purchase Plan', 'Confirm', plain, 'Purchase Plan_Confirm'],
  ['Purchase Plan', 'Load Receipt Error_Cancel', without, 'Purchase Plan_Load Receipt Error_Cancel'],
  ['Import Plan_Activate', 'Cancel', included, 'Import Plan_Activate with Live View_Cancel'],
  ['Import Plan_Activate', 'Cancel', without, 'Import Plan_Activate_Cancel'],
  ['Import Plan_Activate', 'Success', without, 'Import Plan_Activate without Live View_Success'],
  ['Import Plan_Reactivate', 'Confirm', included, 'Import Plan_Reactivate with Live view_Confirm'],
  ['Import Plan_Reactivate', 'Failed_Try Again', included, 'Import Plan_Reactivate_Failed_Try Again'],
  ['Import Plan', 'Success', plain, 'Import Plan without Live View_Success'],
  ['Import Plan', 'Offer', { hasLiveView: true }, 'Import Plan_Live View'],
  ['Import Plan', 'Promocode', plain, undefined],
] as const)('finds the event name for a replacement’s %s, %s %o', (decision, step, choice, name) => {
  expect(getDeviceReplacementPurchaseEventName(decision, step, choice)).toBe(name)
})
