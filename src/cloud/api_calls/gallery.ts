import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import { GalleryItemModel, ImageTagModel, type MediaType, TagBoxModel } from '../../models/gallery/gallery_item_model'
import { normalizePanoramicSegments } from '../../models/gallery/panorama_parts_and_directions'
import { createListResponseSchema, createListSchema, createOptionalSchema } from '../../models/json_schemas'
import { buildApiPath, createApiCall, paymentApiCallOptions } from '../api_call'

/** Selects which versions of the gallery's endpoints to use. All options are off by default. */
export interface GalleryApiVersionOptions {
  /** Whether the response contains short URLs for photos and videos. Loading them requires the media token. */
  readonly shortUrls?: boolean
  /** Whether a request for more items contains the last item's creation and upload times instead of an offset. */
  readonly cursorBased?: boolean
  /** Whether to use the older API, which identifies items by their GUID alone. */
  readonly oldApi?: boolean
}

export interface ImageIdModel {
  readonly imageGuid: string
  readonly deviceId: number
}

interface UpdateItemModel extends ImageIdModel {
  readonly isFavorite?: boolean | undefined
  readonly tags?: readonly UpdateTagModel[] | undefined
}

interface UpdateTagModel {
  readonly tagId?: number | undefined
  readonly name: string
}

const bulkLimitMs = 300_000

const MediaItem = z.pipe(GalleryItemModel, z.transform(normalizePanoramicSegments))
/**
 * Schema for short lists of media. Leaves out invalid items, even if no item remains. `AllMediaItems` fails in that
 * case.
 */
export const MediaItems = createListSchema(MediaItem, 'media item')
const AllMediaItems = createListResponseSchema(MediaItem, 'media item')
/** Like `AllMediaItems`, but reads a missing list as an empty one instead of failing. */
const MediaItemsIfAny = z.pipe(
  z.transform(items => items ?? []),
  AllMediaItems,
)
const CloudImageListModel = z.pipe(
  z.object({ images: MediaItemsIfAny }),
  z.transform(({ images }) => images),
)
const UpdatedImageListModel = z.pipe(
  z.object({ updatedImages: MediaItemsIfAny }),
  z.transform(({ updatedImages }) => updatedImages),
)

const listVersion = ({ shortUrls, cursorBased }: GalleryApiVersionOptions) =>
  shortUrls ? 'v8' : cursorBased ? 'v7' : 'v6'

function imagePath(api: string, { imageGuid, deviceId }: ImageIdModel, { oldApi }: GalleryApiVersionOptions): string {
  return oldApi
    ? buildApiPath`/api/${api}/file-manager/images/${imageGuid}`
    : buildApiPath`/api/${api}/file-manager/images/${imageGuid}/${deviceId}`
}

const toImageIdJson = ({ imageGuid, deviceId }: ImageIdModel) => ({ imageGuid, deviceId })

const toUpdateItemJson = ({ imageGuid, deviceId, isFavorite, tags }: UpdateItemModel) => ({
  imageGuid,
  deviceId,
  isFavorite: isFavorite ?? null,
  tags: tags?.map(({ tagId, name }) => ({ tagId: tagId ?? null, name })) ?? null,
})

export const getImages = (request: FilterRequestModel, version: GalleryApiVersionOptions = {}) =>
  createApiCall('POST', `/api/${listVersion(version)}/file-manager/images`, {
    body: request,
    isReadOnly: true,
    responseSchema: CloudImageListModel,
  })

/** Loads media without a filter, or the media in the trash. */
export const getImagesList = (request: FilterRequestModel, version: GalleryApiVersionOptions = {}) =>
  createApiCall('POST', `/api/${listVersion(version)}/file-manager/images-list`, {
    body: request,
    isReadOnly: true,
    responseSchema: CloudImageListModel,
  })

export const getMediaCount = (request: FilterRequestModel, { ignoreCache }: { ignoreCache?: boolean } = {}) =>
  createApiCall('POST', '/api/v3/file-manager/images/count', {
    query: { ignoreCache },
    body: request,
    isReadOnly: true,
    responseSchema: createOptionalSchema(z.number()),
  })

/** Loads the newest photo or video of each camera. */
export const getLatest = ({ shortUrls }: GalleryApiVersionOptions = {}) =>
  createApiCall('GET', `/api/${shortUrls ? 'v4' : 'v3'}/file-manager/images/latest`, { responseSchema: AllMediaItems })

/** Resolves to an item with all its details, or to undefined if it was deleted. */
export const getMediaById = (image: ImageIdModel, version: GalleryApiVersionOptions = {}) =>
  createApiCall('GET', imagePath(version.shortUrls ? 'v3' : 'v2', image, version), {
    responseSchema: createOptionalSchema(MediaItem),
  })

export const updateImage = (update: UpdateItemModel, version: GalleryApiVersionOptions = {}) =>
  createApiCall('PATCH', imagePath('v2', update, version), {
    body: toUpdateItemJson(update),
    ifOutcomeUnknown: 'repeat',
  })

export const updateFavorites = (updates: readonly UpdateItemModel[], { shortUrls }: GalleryApiVersionOptions = {}) =>
  createApiCall('POST', `/api/${shortUrls ? 'v3' : 'v2'}/file-manager/images/update-favorites`, {
    body: updates.map(toUpdateItemJson),
    ifOutcomeUnknown: 'repeat',
    responseSchema: UpdatedImageListModel,
  })

export const deleteImages = (images: readonly ImageIdModel[], { oldApi }: GalleryApiVersionOptions = {}) =>
  createApiCall('DELETE', '/api/v1/file-manager/images', {
    body: oldApi ? images.map(image => image.imageGuid) : images.map(toUpdateItemJson),
    ifOutcomeUnknown: 'repeat',
  })

/** Deletes all media that match the filter. */
export const deleteUserImages = (request: FilterRequestModel) =>
  createApiCall('DELETE', '/api/v3/file-manager/user-images', {
    body: request,
    idleTimeoutMs: bulkLimitMs,
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Requests the HQ version of a photo or video. With `force`, the user is charged if the plan has no HQ videos left.
 */
export const requestHq = (image: ImageIdModel, force: boolean, version: GalleryApiVersionOptions = {}) =>
  createApiCall('PATCH', `${imagePath('v1', image, version)}/hq/request`, {
    query: { force },
    ...(force && paymentApiCallOptions),
    ifOutcomeUnknown: async ask => {
      const status = (await ask(getMediaById(image, version)))?.hqPhotoStatus
      const isRequested = status === 'pending' || status === 'completed'
      // With `force`, the user may have to pay for the video, and the bank may still be processing this payment. So
      // the result is unclear. If the app reported a failure, the user could try again and be charged twice.
      return isRequested || (force ? 'unclear' : false)
    },
  })

export const cancelHq = (image: ImageIdModel, version: GalleryApiVersionOptions = {}) =>
  createApiCall('PATCH', `${imagePath('v1', image, version)}/hq/cancel`, { ifOutcomeUnknown: 'repeat' })

const OnDemandColorizationResponseModel = z.object({
  imageGuid: z.string(),
  colorizedImageUrl: createOptionalSchema(z.string()),
  enhancedColorizedImageUrl: createOptionalSchema(z.string()),
  colorizedImageUrls: createOptionalSchema(z.array(z.string())),
  enhancedColorizedImageUrls: createOptionalSchema(z.array(z.string())),
})

export const getOnDemandColorization = (
  image: ImageIdModel,
  imageType: MediaType = 'cameraPhoto',
  version: GalleryApiVersionOptions = {},
) =>
  createApiCall('GET', `${imagePath('v3', image, version)}/on-demand-colorize`, {
    query: { returnCloudFrontUrls: version.shortUrls ?? false, imageType },
    responseSchema: createOptionalSchema(OnDemandColorizationResponseModel),
  })

const TagBoxes = z.catch(z.record(z.string(), createListSchema(TagBoxModel, 'tag box')), {})

/** Animals and objects that were recognized on photos, by the GUID of the photo. */
export const getTagBoxes = (images: readonly ImageIdModel[], { oldApi }: GalleryApiVersionOptions = {}) =>
  oldApi
    ? createApiCall('GET', '/api/v2/file-manager/images/animal-recognition', {
        query: { 'imageGuids[]': images.map(image => image.imageGuid) },
        responseSchema: TagBoxes,
      })
    : createApiCall('POST', '/api/v2/file-manager/images/animal-recognition', {
        body: images.map(toImageIdJson),
        isReadOnly: true,
        responseSchema: TagBoxes,
      })

/** Names of the animals that the server can recognize. */
export const getSystemTags = () =>
  createApiCall('GET', '/api/v1/file-manager/animal-classes', {
    responseSchema: createListResponseSchema(z.string(), 'tag'),
  })

/** Names of the user's own tags. */
export const getUserTags = () =>
  createApiCall('GET', '/api/v2/file-manager/tags', {
    responseSchema: z.pipe(
      createListResponseSchema(ImageTagModel, 'tag'),
      z.transform(tags => tags.map(tag => tag.name)),
    ),
  })

export const setTags = (
  images: readonly ImageIdModel[],
  tagNames: readonly string[],
  { oldApi }: GalleryApiVersionOptions = {},
) =>
  oldApi
    ? createApiCall('PUT', '/api/v2/file-manager/tags', {
        body: { imageGuids: images.map(image => image.imageGuid), tagNames },
        ifOutcomeUnknown: 'repeat',
      })
    : createApiCall('PUT', '/api/v3/file-manager/tags', {
        body: { imageIds: images.map(toImageIdJson), tagNames },
        ifOutcomeUnknown: 'repeat',
      })

/** Deletes media permanently. */
export const trashImages = (images: readonly ImageIdModel[]) =>
  createApiCall('DELETE', '/api/v1/file-manager/trash', {
    body: images.map(toImageIdJson),
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['ImageNotFound'],
  })

export const restoreImages = (images: readonly ImageIdModel[]) =>
  createApiCall('POST', '/api/v1/file-manager/trash/restore', {
    body: images.map(toImageIdJson),
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['ImageNotFound'],
  })

/** Permanently deletes everything in the trash, except for the media with these GUIDs. */
export const trashAll = (exceptGuids: readonly string[] | null = null) =>
  createApiCall('DELETE', '/api/v1/file-manager/trash/all', {
    body: { exceptGuids },
    idleTimeoutMs: bulkLimitMs,
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['ImageNotFound'],
  })

export const restoreAll = (exceptGuids: readonly string[] | null = null) =>
  createApiCall('POST', '/api/v1/file-manager/trash/restore/all', {
    body: { exceptGuids },
    idleTimeoutMs: bulkLimitMs,
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['ImageNotFound'],
  })

const ZoneDetectionLatestImagesModel = z.object({
  deviceName: createOptionalSchema(z.string()),
  thumbnailUrls: createOptionalSchema(z.array(z.string())),
  imageUrls: createOptionalSchema(z.array(z.string())),
  hqImageUrls: createOptionalSchema(z.array(z.string())),
  colorizedImageUrls: createOptionalSchema(z.array(z.string())),
  enhancedColorizedImageUrls: createOptionalSchema(z.array(z.string())),
})

/** The latest panorama of a camera, on which users choose its detection zones. */
export const getLatestPanoramic = (
  deviceId: number,
  searchType: 'Type360' | 'Type180',
  { shortUrls }: GalleryApiVersionOptions = {},
) =>
  createApiCall('GET', buildApiPath`/api/${shortUrls ? 'v4' : 'v3'}/file-manager/images/latest/${deviceId}/panoramic`, {
    query: { searchType },
    responseSchema: ZoneDetectionLatestImagesModel,
  })
