import * as z from 'zod/mini'
import { phoneChoice } from '../../storage/choices'

const sizes = ['small', 'medium', 'large'] as const
/** How large the gallery's photos are. */
export type GalleryViewMode = (typeof sizes)[number]

export const galleryViewMode = phoneChoice('galleryPageView', z.enum(sizes), 'small')
