import * as z from 'zod/mini'
import { camerasViewModes, measurementUnits, panoramaAnimations } from '../models/view_choices'
import { phoneWideChoice } from './choices'

// Display preferences that several features use. Preferences of a single feature are in its own folder.

/** How the list of cameras is displayed. Undefined until the user selects a view: until then the app decides. */
export const camerasViewMode = phoneWideChoice('cameras_view_mode', z.optional(z.enum(camerasViewModes)), undefined)
export const measurementUnit = phoneWideChoice('gallery_measurementUnit', z.enum(measurementUnits), 'imperial')
export const galleryMode = phoneWideChoice('gallery_modes', z.enum(panoramaAnimations), 'instant')
/** Whether the user wants to see frames around the animals on photos. */
export const areBoxesShown = phoneWideChoice('bounding_boxes_showing', z.boolean(), false)
/** Whether the gallery has a heading for each day. */
export const isGroupedByDay = phoneWideChoice('gallery_date_section', z.boolean(), true)
