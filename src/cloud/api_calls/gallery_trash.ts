/*
 * Permanently deletes or restores trashed media, either chosen items or the whole trash. Calls for
 * chosen items send GUIDs with device IDs, while calls for the whole trash send only the GUIDs to
 * leave out and allow a longer idle time. All of them may be repeated after a lost response.
 */
import { defineApiCall } from '../api_call'
import { type ImageIdModel, serializeImageId, slowRequestTimeoutMs } from './gallery'

/** Permanently deletes media from the trash. */
export const trashImages = (images: readonly ImageIdModel[]) =>
  defineApiCall('DELETE', '/api/v1/file-manager/trash', {
    body: images.map(serializeImageId),
    ifOutcomeUnknown: 'repeat',
  })

export const restoreImages = (images: readonly ImageIdModel[]) =>
  defineApiCall('POST', '/api/v1/file-manager/trash/restore', {
    body: images.map(serializeImageId),
    ifOutcomeUnknown: 'repeat',
  })

/** Permanently deletes everything in the trash, except for the media with these GUIDs. */
export const trashAll = (exceptGuids: readonly string[] | null = null) =>
  defineApiCall('DELETE', '/api/v1/file-manager/trash/all', {
    body: { exceptGuids },
    idleTimeoutMs: slowRequestTimeoutMs,
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Without an argument, `exceptGuids` is sent as null, so the request names no exceptions.
 */
export const restoreAll = (exceptGuids: readonly string[] | null = null) =>
  defineApiCall('POST', '/api/v1/file-manager/trash/restore/all', {
    body: { exceptGuids },
    idleTimeoutMs: slowRequestTimeoutMs,
    ifOutcomeUnknown: 'repeat',
  })
