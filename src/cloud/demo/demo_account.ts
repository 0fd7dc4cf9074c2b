import { demoUser, firstDemoCameraId, secondDemoCameraId } from './demo_devices'

export const demoPaymentCard = {
  cardId: '517869820',
  type: 'AmericanExpress',
  maskedNumber: 'XXXX0002',
  isDefault: true,
  expYear: 2025,
  expMonth: 12,
  isNearlyExpired: false,
}

export const demoUserProfile = {
  email: demoUser.email,
  name: demoUser.name,
  lastName: 'Holt',
  registrationUnixDate: 1684842432,
}

/** Settings of the demo's user. Features that are off here need services that the demo doesn't have. */
export const demoUserSettings = {
  isCameraAutoUpdateEnabled: false,
  isBillingDayEnabled: false,
  isHeatMapAvailable: false,
  isLiveViewEnabled: false,
  isLogsUploadingEnabled: false,
  isPushNotificationEnabled: false,
}

/** The minimum version of the app. It's missing here, so the demo never asks for an update. */
export const appVersionsResponseInDemoMode = {}

const dayMs = 24 * 60 * 60 * 1000

/**
 * A placeholder for the token that the app needs to load photos. The demo's photos are part of the app and need none.
 */
export const createDemoMediaAccessToken = () => ({
  accessToken: 'demo',
  userId: demoUser.userId,
  email: demoUser.email,
  expiredUnixTime: Date.now() + dayMs,
})

const billingDay = { billingDate: '2023-05-23T00:00:00+00:00', paymentCardId: demoPaymentCard.cardId }

export const demoBillingHistory = {
  userId: demoUser.userId,
  currentBalance: 0,
  billAmount: 0,
  billingData: [
    {
      ...billingDay,
      balance: 8,
      billingDataDetails: [
        {
          billingType: 'Bill',
          balance: 8,
          paymentState: 'Paid',
          physicalDeviceIdentifier: firstDemoCameraId,
          deviceName: 'SOUTH LEVY',
          planName: '1000 Photos',
        },
      ],
    },
    {
      ...billingDay,
      balance: 0,
      billingDataDetails: [
        { billingType: 'Bill', balance: 20 },
        { billingType: 'Promotion', balance: -20, note: 'Promo 1 free month' },
      ].map(line => ({
        ...line,
        paymentState: 'Paid',
        physicalDeviceIdentifier: secondDemoCameraId,
        deviceName: 'QUARROW CAM',
        planName: 'Unlimited +',
      })),
    },
  ],
}
