import { forUsers, ok, Refusal } from '../family'
import type { User } from '../world/user'

export default forUsers({
  'GET /api/v1/user-management/user': ({ user: { email, name, lastName, mobilePhone, registeredAt } }) =>
    ok({ email, name, lastName, mobilePhone, registrationUnixDate: Math.floor(registeredAt / 1000) }),
  'PATCH /api/v1/user': ({ user, body }) => {
    const { name, lastName, mobilePhone } = body as Pick<User, 'name' | 'lastName' | 'mobilePhone'>
    Object.assign(user, { name, lastName, mobilePhone })
    return ok()
  },
  'PUT /api/v1/users/password/change': ({ user, body }) => {
    const { currentPassword, newPassword } = body as Record<'currentPassword' | 'newPassword', string>
    if (currentPassword !== user.password) throw new Refusal(400, 'InvalidCurrentPassword')
    user.password = newPassword
    return ok()
  },
  'GET /api/v2/user-management/user/settings': ({ user }) =>
    ok({
      isCameraAutoUpdateEnabled: false,
      isBillingDayEnabled: false,
      isHeatMapAvailable: true,
      isLiveViewEnabled: true,
      isLogsUploadingEnabled: false,
      isPushNotificationEnabled: user.hasPushNotifications,
    }),
  'POST /api/v1/user-management/user/location': () => ok(),
  'POST /api/v1/user-management/user/payment-profile-edited/:card': () => ok(),
})
