import * as z from 'zod/mini'
import { definePhoneWidePreference } from '../../storage/preference_store'

export const galleryViewModes = ['small', 'medium', 'large'] as const
/** The size of a grid's tiles. */
export type GalleryViewMode = (typeof galleryViewModes)[number]

export const galleryTileSizePreference = definePhoneWidePreference('galleryPageView', z.enum(galleryViewModes), 'small')
