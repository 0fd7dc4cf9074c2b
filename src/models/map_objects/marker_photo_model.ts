import * as z from 'zod/mini'
import { createOptionalSchema } from '../json_schemas'

const text = createOptionalSchema(z.string())

/** A photo of a marker. Its URLs are signed, and missing right after the upload. */
export interface MarkerImageModel {
  readonly imageId: string
  readonly awsKey: string
  readonly fileName?: string
  readonly thumbnailPreSignedURL?: string
  readonly imagePreSignedURL?: string
}

export const MarkerImageModel = z.object({
  imageId: z.string(),
  awsKey: z.string(),
  fileName: text,
  thumbnailPreSignedURL: text,
  imagePreSignedURL: text,
})
