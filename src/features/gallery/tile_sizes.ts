import * as z from 'zod/mini'
import { phoneWideChoice } from '../../storage/choices'

export const galleryViewModes = ['small', 'medium', 'large'] as const
/** The size of a grid's tiles. */
export type GalleryViewMode = (typeof galleryViewModes)[number]

export const galleryTileSize = phoneWideChoice('galleryPageView', z.enum(galleryViewModes), 'small')
