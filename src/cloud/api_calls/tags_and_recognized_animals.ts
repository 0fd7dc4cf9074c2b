import * as z from 'zod/mini'
import { ImageTagModel, TagBoxModel } from '../../models/gallery/gallery_item_model'
import { createLenientListSchema, createOptionalListResponseSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'
import { type GalleryApiVersion, type ImageIdModel, serializeImageId } from './gallery'

const TagBoxes = z.catch(z.record(z.string(), createLenientListSchema(TagBoxModel, 'tag box')), {})

/** Animals and objects that were recognized on photos, by the GUID of the photo. */
export const getTagBoxes = (images: readonly ImageIdModel[], { oldApi }: GalleryApiVersion = {}) =>
  oldApi
    ? defineApiCall('GET', '/api/v2/file-manager/images/animal-recognition', {
        query: { 'imageGuids[]': images.map(image => image.imageGuid) },
        responseSchema: TagBoxes,
      })
    : defineApiCall('POST', '/api/v2/file-manager/images/animal-recognition', {
        body: images.map(serializeImageId),
        isReadOnly: true,
        responseSchema: TagBoxes,
      })

/** Names of the animals that the server can recognize. */
export const getSystemTags = () =>
  defineApiCall('GET', '/api/v1/file-manager/animal-classes', {
    responseSchema: createOptionalListResponseSchema(z.string(), 'tag'),
  })

/** Names of the user's own tags. */
export const getUserTags = () =>
  defineApiCall('GET', '/api/v2/file-manager/tags', {
    responseSchema: z.pipe(
      createOptionalListResponseSchema(ImageTagModel, 'tag'),
      z.transform(tags => tags.map(tag => tag.name)),
    ),
  })

export const setTags = (
  images: readonly ImageIdModel[],
  tagNames: readonly string[],
  { oldApi }: GalleryApiVersion = {},
) =>
  oldApi
    ? defineApiCall('PUT', '/api/v2/file-manager/tags', {
        body: { imageGuids: images.map(image => image.imageGuid), tagNames },
        ifOutcomeUnknown: 'repeat',
      })
    : defineApiCall('PUT', '/api/v3/file-manager/tags', {
        body: { imageIds: images.map(serializeImageId), tagNames },
        ifOutcomeUnknown: 'repeat',
      })
