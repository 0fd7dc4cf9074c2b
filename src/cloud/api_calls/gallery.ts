import * as z from 'zod/mini'
import type { FilterRequestModel } from '../../models/gallery/filter_request_model'
import { GalleryItemModel, type MediaType } from '../../models/gallery/gallery_item_model'
import { fillUrlLists } from '../../models/gallery/media_url'
import { normalizePanoramicSegments } from '../../models/gallery/panorama_parts_and_directions'
import {
  createLenientListSchema,
  createListResponseSchema,
  createOptionalListResponseSchema,
  createOptionalSchema,
  createSchemaWithFallback,
} from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

/** Selects which versions of the gallery's endpoints to use. All options are off by default. */
export interface GalleryApiVersion {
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

export const slowRequestTimeoutMs = 300_000

const MediaItem = z.pipe(
  GalleryItemModel,
  z.transform(item => normalizePanoramicSegments(fillUrlLists(item))),
)
/**
 * Schema for short lists of media. Leaves out invalid items, even if no item remains. `AllMediaItems` fails in that
 * case.
 */
export const lenientMediaItemListSchema = createLenientListSchema(MediaItem, 'media item')
const AllMediaItems = createListResponseSchema(MediaItem, 'media item')
const MediaItemsIfAny = createOptionalListResponseSchema(MediaItem, 'media item')
const CloudImageListModel = z.pipe(
  z.object({ images: MediaItemsIfAny }),
  z.transform(({ images }) => images),
)
const UpdatedImageListModel = z.pipe(
  z.object({ deletedImages: createSchemaWithFallback(z.array(z.string()), []) }),
  z.transform(({ deletedImages }) => deletedImages),
)

const listVersion = ({ shortUrls, cursorBased }: GalleryApiVersion) => (shortUrls ? 'v8' : cursorBased ? 'v7' : 'v6')

export function buildGalleryItemPath(
  api: string,
  { imageGuid, deviceId }: ImageIdModel,
  { oldApi }: GalleryApiVersion,
): string {
  return oldApi
    ? buildApiPath`/api/${api}/file-manager/images/${imageGuid}`
    : buildApiPath`/api/${api}/file-manager/images/${imageGuid}/${deviceId}`
}

export const serializeImageId = ({ imageGuid, deviceId }: ImageIdModel) => ({ imageGuid, deviceId })

const toUpdateItemJson = ({ imageGuid, deviceId, isFavorite, tags }: UpdateItemModel) => ({
  imageGuid,
  deviceId,
  isFavorite: isFavorite ?? null,
  tags: tags?.map(({ tagId, name }) => ({ tagId: tagId ?? null, name })) ?? null,
})

export const getImages = (request: FilterRequestModel, version: GalleryApiVersion = {}) =>
  defineApiCall('POST', `/api/${listVersion(version)}/file-manager/images`, {
    body: request,
    isReadOnly: true,
    responseSchema: CloudImageListModel,
  })

/** Like `getImages`, but only for requests without a filter, and for the trash. */
export const getImagesList = (request: FilterRequestModel, version: GalleryApiVersion = {}) =>
  defineApiCall('POST', `/api/${listVersion(version)}/file-manager/images-list`, {
    body: request,
    isReadOnly: true,
    responseSchema: CloudImageListModel,
  })

export const getMediaCount = (request: FilterRequestModel, { ignoreCache }: { ignoreCache?: boolean } = {}) =>
  defineApiCall('POST', '/api/v3/file-manager/images/count', {
    query: { ignoreCache },
    body: request,
    isReadOnly: true,
    responseSchema: createOptionalSchema(z.number()),
  })

/** Loads the newest photo or video of each camera. */
export const getLatest = ({ shortUrls }: GalleryApiVersion = {}) =>
  defineApiCall('GET', `/api/${shortUrls ? 'v4' : 'v3'}/file-manager/images/latest`, { responseSchema: AllMediaItems })

/** Resolves to an item with all its details, or to undefined if it was deleted. */
export const getMediaById = (image: ImageIdModel, version: GalleryApiVersion = {}) =>
  defineApiCall('GET', buildGalleryItemPath(version.shortUrls ? 'v3' : 'v2', image, version), {
    responseSchema: createOptionalSchema(MediaItem),
  })

export const updateImage = (update: UpdateItemModel, version: GalleryApiVersion = {}) =>
  defineApiCall('PATCH', buildGalleryItemPath('v2', update, version), {
    body: toUpdateItemJson(update),
    ifOutcomeUnknown: 'repeat',
  })

/** Resolves to the GUIDs of the items that the server hasn't changed because they were deleted. */
export const updateFavorites = (updates: readonly UpdateItemModel[], { shortUrls }: GalleryApiVersion = {}) =>
  defineApiCall('POST', `/api/${shortUrls ? 'v3' : 'v2'}/file-manager/images/update-favorites`, {
    body: updates.map(toUpdateItemJson),
    ifOutcomeUnknown: 'repeat',
    responseSchema: UpdatedImageListModel,
  })

export const deleteImages = (images: readonly ImageIdModel[], { oldApi }: GalleryApiVersion = {}) =>
  defineApiCall('DELETE', '/api/v1/file-manager/images', {
    body: oldApi ? images.map(image => image.imageGuid) : images.map(toUpdateItemJson),
    ifOutcomeUnknown: 'repeat',
  })

/**
 * Deletes all media that match the filter. With `skipCount`, this isn't repeated after a lost response: positions may have
 * shifted since, and the server could delete media that the user wants to keep.
 */
export const deleteUserImages = (request: FilterRequestModel) =>
  defineApiCall('DELETE', '/api/v3/file-manager/user-images', {
    body: request,
    idleTimeoutMs: slowRequestTimeoutMs,
    ifOutcomeUnknown: request.skipCount ? async () => 'unclear' : 'repeat',
  })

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
  version: GalleryApiVersion = {},
) =>
  defineApiCall('GET', `${buildGalleryItemPath('v3', image, version)}/on-demand-colorize`, {
    query: { returnCloudFrontUrls: version.shortUrls ?? false, imageType },
    responseSchema: createOptionalSchema(OnDemandColorizationResponseModel),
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
  { shortUrls }: GalleryApiVersion = {},
) =>
  defineApiCall('GET', buildApiPath`/api/${shortUrls ? 'v4' : 'v3'}/file-manager/images/latest/${deviceId}/panoramic`, {
    query: { searchType },
    responseSchema: ZoneDetectionLatestImagesModel,
  })
