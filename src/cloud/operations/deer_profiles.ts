/*
 * Builds the operations that list, read, create, change and delete deer profiles and their
 * avatars. Nothing is sent here: each function returns a plain value that describes the call.
 * Changes that give the same result when done twice are marked `repeat`, while the deletions look
 * at the present state through the reading operations to find out whether they took effect.
 */
import * as z from 'zod/mini'
import {
  DeerDetailedProfile,
  DeerProfile,
  type DeerProfileModificationData,
  modificationToJson,
} from '../../models/deer/deer_profile'
import { optional, responseListOf } from '../../models/json'
import { type CheckApplied, operation, path } from '../operation'

const profiles = '/api/v1/deer-profiles'

export const getDeerProfiles = () =>
  operation('GET', profiles, { responseSchema: responseListOf(DeerProfile, 'deer profile') })

export const getDeerProfile = (id: number) =>
  operation('GET', path`/api/v1/deer-profiles/${id}`, { responseSchema: DeerDetailedProfile })

/** Creates a deer profile. Resolves to its ID, or to undefined if the response was lost. */
export const createDeerProfile = (data: DeerProfileModificationData, wasCreated: CheckApplied) =>
  operation('POST', profiles, {
    body: modificationToJson(data),
    responseSchema: optional(z.number()),
    ifOutcomeUnknown: wasCreated,
  })

export const updateDeerProfile = (id: number, data: DeerProfileModificationData) =>
  operation('PUT', path`/api/v1/deer-profiles/${id}`, { body: modificationToJson(data), ifOutcomeUnknown: 'repeat' })

/**
 * A deletion that finds no profile counts as done, since an earlier attempt may have removed it.
 */
export const deleteDeerProfile = (id: number) =>
  operation('DELETE', path`/api/v1/deer-profiles/${id}`, {
    alreadyAppliedCodes: ['DeerProfileNotFound'],
    // True if the ID is missing from a freshly loaded list. If that request fails, the error is
    // passed on, so a failed check isn't taken for a deletion.
    ifOutcomeUnknown: async ask => !(await ask(getDeerProfiles())).some(({ deerProfileId }) => deerProfileId === id),
  })

/** The avatar of a deer, and the photo that it was cropped from. */
export interface DeerAvatarUpload {
  readonly picture: Blob
  readonly imageGuid: string
  readonly deviceId: number
}

/**
 * An empty `imageGuid` and a `deviceId` of 0 are left out of the form instead of being sent as
 * values.
 */
export function uploadDeerAvatar(id: number, { picture, imageGuid, deviceId }: DeerAvatarUpload) {
  const form = new FormData()
  form.append('File', new File([picture], 'avatar.jpg', { type: 'image/jpg' }))
  if (imageGuid) form.append('ImageGuid', imageGuid)
  if (deviceId) form.append('DeviceId', String(deviceId))
  return operation('POST', path`/api/v1/deer-profiles/${id}/avatar`, { body: form, ifOutcomeUnknown: 'repeat' })
}

export const deleteDeerAvatar = (id: number) =>
  operation('DELETE', path`/api/v1/deer-profiles/${id}/avatar`, {
    // Reads the profile again: without an avatar URL, the deletion has taken effect.
    ifOutcomeUnknown: async ask => !(await ask(getDeerProfile(id))).avatarUrl,
  })
