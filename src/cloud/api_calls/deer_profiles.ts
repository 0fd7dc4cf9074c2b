/*
 * Builds the API calls that read, create, change and delete deer profiles and their avatars.
 * Profile edits share one serializer. Each call that writes also says how to settle a lost
 * response: repeat it, or ask the server through one of the reading calls here.
 */
import * as z from 'zod/mini'
import {
  DeerDetailedProfile,
  DeerProfile,
  type DeerProfileModificationData,
  serializeEditableDeerProfileFields,
} from '../../models/deer/deer_profile'
import { createListResponseSchema, createOptionalSchema } from '../../models/json_schemas'
import { type ApiCallOutcomeCheck, buildApiPath, defineApiCall } from '../api_call'

const profiles = '/api/v1/deer-profiles'

export const getDeerProfiles = () =>
  defineApiCall('GET', profiles, { responseSchema: createListResponseSchema(DeerProfile, 'deer profile') })

export const getDeerProfile = (id: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/deer-profiles/${id}`, { responseSchema: DeerDetailedProfile })

/** Creates a deer profile. Resolves to its ID, or to undefined if the response was lost. */
export const createDeerProfile = (data: DeerProfileModificationData, wasCreated: ApiCallOutcomeCheck) =>
  defineApiCall('POST', profiles, {
    body: serializeEditableDeerProfileFields(data),
    responseSchema: createOptionalSchema(z.number()),
    ifOutcomeUnknown: wasCreated,
  })

/**
 * Can be repeated after a lost response because it writes the same data to the same ID, whereas
 * repeating a creation could add a second profile.
 */
export const updateDeerProfile = (id: number, data: DeerProfileModificationData) =>
  defineApiCall('PUT', buildApiPath`/api/v1/deer-profiles/${id}`, {
    body: serializeEditableDeerProfileFields(data),
    ifOutcomeUnknown: 'repeat',
  })

export const deleteDeerProfile = (id: number) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/deer-profiles/${id}`, {
    alreadyAppliedCodes: [404],
    // The deletion went through if the reloaded list no longer contains this ID.
    ifOutcomeUnknown: async ask => !(await ask(getDeerProfiles())).some(({ deerProfileId }) => deerProfileId === id),
  })

/** The avatar of a deer, and the photo that it was cropped from. */
export interface CroppedDeerAvatar {
  readonly picture: Blob
  readonly imageGuid: string
  readonly deviceId: number
}

export function uploadDeerAvatar(id: number, { picture, imageGuid, deviceId }: CroppedDeerAvatar) {
  const form = new FormData()
  // The file name is set here because a bare Blob would be sent under the name "blob".
  form.append('File', new File([picture], 'avatar.jpg', { type: 'image/jpg' }))
  // An empty GUID or a device ID of 0 is left out of the form.
  if (imageGuid) form.append('ImageGuid', imageGuid)
  if (deviceId) form.append('DeviceId', String(deviceId))
  return defineApiCall('POST', buildApiPath`/api/v1/deer-profiles/${id}/avatar`, {
    body: form,
    ifOutcomeUnknown: 'repeat',
  })
}

export const deleteDeerAvatar = (id: number) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/deer-profiles/${id}/avatar`, {
    alreadyAppliedCodes: [404],
    // Loads the profile again: without an avatar URL, the deletion has taken effect.
    ifOutcomeUnknown: async ask => !(await ask(getDeerProfile(id))).avatarUrl,
  })
