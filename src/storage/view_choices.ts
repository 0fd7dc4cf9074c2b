import * as z from 'zod/mini'
import { camerasViewModes, galleryModes, measurementUnits } from '../models/view_choices'
import { phoneChoice } from './choices'

// Display preferences that several features use. Preferences of a single feature are in its own folder.

/** How the list of cameras is displayed. Undefined until the user selects a view: until then the app decides. */
export const camerasViewMode = phoneChoice('cameras_view_mode', z.optional(z.enum(camerasViewModes)), undefined)
export const measurementUnit = phoneChoice('gallery_measurementUnit', z.enum(measurementUnits), 'imperial')
export const galleryMode = phoneChoice('gallery_modes', z.enum(galleryModes), 'instant')
/** Whether the user wants to see frames around the animals on photos. */
export const areBoxesShown = phoneChoice('bounding_boxes_showing', z.boolean(), false)
/** Whether the gallery has a heading for each day. */
export const isGroupedByDay = phoneChoice('gallery_date_section', z.boolean(), true)
