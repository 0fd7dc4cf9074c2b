import * as z from 'zod/mini'
import { definePreferenceForAllUsers } from '../../storage/preference_store'

export const galleryTileSizes = ['small', 'medium', 'large'] as const
/** The size of a grid's tiles. */
export type GalleryViewMode = (typeof galleryTileSizes)[number]

export const galleryTileSizePreference = definePreferenceForAllUsers(
  'galleryPageView',
  z.enum(galleryTileSizes),
  'small',
)
