import * as z from 'zod/mini'
import { phoneChoice } from '../../storage/choices'

export const galleryViewModes = ['small', 'medium', 'large'] as const
/** How large a grid's photos are. */
export type GalleryViewMode = (typeof galleryViewModes)[number]

export const galleryViewMode = phoneChoice('galleryPageView', z.enum(galleryViewModes), 'small')
