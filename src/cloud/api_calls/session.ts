import { ProfileModel, TokenModel } from '../../models/account'
import { AppVersionsModel } from '../../models/app_versions_model'
import { UserSettingsModel } from '../../models/user_settings_model'
import { type ApiCallOutcomeCheck, defineApiCall } from '../api_call'

export const login = (email: string, password: string) =>
  defineApiCall('POST', '/api/v1/location-lookup/login', {
    host: 'lookup',
    body: { email, password },
    isReadOnly: true,
    responseSchema: TokenModel,
  })

export const refreshToken = (accessToken: string, refreshToken: string) =>
  defineApiCall('POST', '/api/v1/refresh-token', { body: { accessToken, refreshToken }, responseSchema: TokenModel })

/**
 * Deletes the user's account on the server that handles sign-in for all regions. Unlike other requests to that
 * server, this one needs the user's token.
 */
export const deleteAccount = (
  email: string,
  password: string,
  accessToken: string | undefined,
  wasDeleted?: ApiCallOutcomeCheck,
) =>
  defineApiCall('DELETE', '/api/v1/location-lookup/user/passwordconfirmation', {
    host: 'lookup',
    query: { email, password },
    accessToken,
    // Complete the request even if the user closes the app now: they have confirmed the deletion.
    keepalive: true,
    ...(wasDeleted && { ifOutcomeUnknown: wasDeleted, alreadyAppliedCodes: ['InvalidUsernameOrPassword', 404] }),
  })

export const getProfile = () => defineApiCall('GET', '/api/v1/user-management/user', { responseSchema: ProfileModel })

export const getUserSettings = () =>
  defineApiCall('GET', '/api/v2/user-management/user/settings', { responseSchema: UserSettingsModel })

export const getAppVersions = () =>
  defineApiCall('GET', '/api/v1/device-management/devices/versions/all', { responseSchema: AppVersionsModel })
