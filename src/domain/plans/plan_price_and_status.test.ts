/*
 * Checks which charges fall on a given date, how much they add up to, and how a bundle's price is
 * worded. Raw plan data goes through `CameraPlanModel.parse`, and the resulting plans are passed
 * to the pricing functions. Plans paid singly come first, then devices that share a bundle. The
 * expected dates depend on the faked clock, because the plans hold a number of days until the
 * limit reset, not its date.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { getAmountDueOnDate, getDateOfSeparateLiveViewCharge } from './plan_price_and_status'
import { getPriceTextWithoutPause } from './price_texts'

// Today is January 15 in UTC, so a reset in 10 days falls on January 25, and one in 20 days on
// February 4. At 23:00, time zones ahead of UTC are already at January 16, which would shift dates
// taken from local time.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 0, 15, 23) }))
afterEach(() => void vi.useRealTimers())

/** A plan for $8 a month, with live view for $5, that is paid until February 4. */
const planWith = (subscription: object) =>
  CameraPlanModel.parse({
    finalPrice: 8,
    basicPlan: { id: 1, name: 'A', displayName: 'A', features: [{ featureId: 2, name: 'LiveView', price: 5 }] },
    featureExtensionSubscription: [2],
    cameraPlan: { duration: 1, status: 'Active', expirationDate: Date.UTC(2026, 1, 4), ...subscription },
  })

// With 19 days, the estimate is February 3. It's one day off the plan's charge, so it's moved to
// February 4 and no separate charge remains.
it.each([
  ['a yearly plan', { duration: 12, daysTillLimitReset: 10 }, '2026-01-25'],
  [
    'a yearly plan that will change',
    { duration: 12, daysTillLimitReset: 10, status: 'DowngradingActive' },
    '2026-01-25',
  ],
  ['an unpaid plan', { duration: 12, daysTillLimitReset: 10, status: 'ActiveNotPaid' }, undefined],
  ['a monthly plan', { daysTillLimitReset: 20 }, undefined],
  ['a monthly plan, with a number of days that is rounded down', { daysTillLimitReset: 19 }, undefined],
])('finds the charge of live view that comes long before the plan’s: %s', (_, subscription, day) => {
  // Compared as text, since `toBe` would tell apart two equal date objects.
  expect(getDateOfSeparateLiveViewCharge(planWith(subscription))?.toString()).toBe(day)
})

// The monthly plan gives 8 + 5 = 13, and the yearly renewal 8 × 12 + 5 = 101. In April, only the 5
// for live view is due, because April 4 is a monthly step from the reset on February 4. A date
// after the plan's known end yields undefined.
it.each([
  ['the plan and live view', { daysTillLimitReset: 20 }, '2026-02-04', 13],
  ['the plan and live view, with a number of days that is rounded down', { daysTillLimitReset: 19 }, '2026-02-04', 13],
  ['the plan and live view, without a number of days', {}, '2026-02-04', 13],
  ['the plan, whose live view is charged on another day', { daysTillLimitReset: 10 }, '2026-02-04', 8],
  [
    'live view of a yearly plan, with a number of days that is rounded down',
    { duration: 12, daysTillLimitReset: 19, expirationDate: Date.UTC(2026, 5, 4) },
    '2026-02-04',
    5,
  ],
  [
    'live view of a yearly plan that will change',
    { duration: 12, daysTillLimitReset: 10, status: 'DowngradingActive' },
    '2026-01-25',
    5,
  ],
  [
    'the renewal of a yearly plan, with live view',
    { duration: 12, daysTillLimitReset: 20, expirationDate: Date.UTC(2026, 5, 4) },
    '2026-06-04',
    101,
  ],
  [
    'live view of a yearly plan in a later month',
    { duration: 12, daysTillLimitReset: 20, expirationDate: Date.UTC(2026, 5, 4) },
    '2026-04-04',
    5,
  ],
  ['a plan that was renewed after it was loaded', { daysTillLimitReset: 20 }, '2026-03-04', undefined],
  ['a plan that changes to another one', { prolongationBasicSubscriptionId: 2 }, '2026-02-04', undefined],
  ['a plan that changes to another period', { prolongationDuration: 12 }, '2026-02-04', undefined],
  [
    'live view of a yearly plan that has paused by then',
    { duration: 12, daysTillLimitReset: 10, status: 'ExpiringActive' },
    '2026-02-25',
    undefined,
  ],
  ['a plan that pauses', { daysTillLimitReset: 20, status: 'ExpiringActive' }, '2026-02-04', undefined],
])('knows the amount that is due for %s', (_, subscription, day, amount) => {
  const plans = [{ plan: planWith(subscription), category: '' }]
  expect(getAmountDueOnDate(Temporal.PlainDate.from(day), undefined, plans)).toBe(amount)
})

describe('a bundle that costs $21 for three devices, and $7 for each further one', () => {
  const entry = { duration: 1, price: 7, deviceSubscriptionType: ['SCOUT'] }
  const basicPlan = {
    id: 4,
    name: 'B',
    displayName: 'B',
    features: [{ featureId: 2, name: 'LiveView', price: 5 }],
    prices: [entry, { ...entry, isAdditionalCameraPrice: true }],
    bundleInfo: { bundlePrice: { price: 21, basicCountOfCameraSubscriptionInBundle: 3 } },
  }
  // Starts on a day in January and renews on the same day in February. The reset matches the
  // renewal: for day 4, January 15 plus 20 days is February 4. A `finalPrice` of 0 lets the device
  // share the bundle's price.
  const member = (day: number, more = {}, subscription = {}) => ({
    category: 'SCOUT',
    plan: CameraPlanModel.parse({
      finalPrice: 0,
      basicPlan,
      ...more,
      cameraPlan: {
        duration: 1,
        status: 'Active',
        subscriptionUnixDatetime: Date.UTC(2026, 0, day),
        expirationDate: Date.UTC(2026, 1, day),
        daysTillLimitReset: day + 16,
        ...subscription,
      },
    }),
  })
  const liveView = { featureExtensionSubscription: [2] }
  // Each device needs its own plan object, because its place in the bundle is found by identity.
  // Equal start dates keep the order of the list.
  const three = [member(4, liveView), member(4, liveView), member(4)]

  // Two live views make 21 + 2 × 5 = 31, and a fourth device adds 7. If one of three devices
  // pauses, the other two still owe the full 21.
  it.each([
    ['three devices, two of them with live view', three, 31],
    ['four devices', [...three, member(4)], 38],
    ['a fourth device with a price of its own', [...three, member(4, { finalPrice: 7 })], 38],
    ['a device that pauses', [member(4, {}, { status: 'ExpiringActive' }), member(4), member(4)], 21],
    ['another device that was added later', [member(9), ...three], 31],
    ['a yearly bundle', [4, 4, 4].map(day => member(day, {}, { duration: 12 })), 252],
  ])('is counted once: %s', (_, plans, amount) => {
    expect(getAmountDueOnDate(Temporal.PlainDate.from('2026-02-04'), undefined, plans)).toBe(amount)
  })

  it.each([
    ['one that shares its price', member(4), '$21 a month for 3 devices, $7 for each additional one'],
    ['one with live view', member(4, liveView), '$21 a month for 3 devices, $7 for each additional one, live view $5'],
    ['one with a price of its own', member(4, { finalPrice: 7 }), '$7 a month'],
    ['one that changes to another plan', member(4, {}, { prolongationBasicSubscriptionId: 2 }), undefined],
  ])('names what may be charged if the pause of a device is canceled: %s', (_, { plan, category }, text) => {
    expect(getPriceTextWithoutPause(plan, category)).toBe(text)
  })

  it('is charged for a device that was added later on the day of that device', () => {
    // The later device comes first in the list, but sorting by start date puts it after the other
    // three, so it costs 7. Their live view isn't added, since their known period ends on February
    // 4.
    expect(getAmountDueOnDate(Temporal.PlainDate.from('2026-02-09'), undefined, [member(9), ...three])).toBe(7)
  })
})
