import * as z from 'zod/mini'
import { camerasViewModes, measurementUnits, panoramaDisplayModes } from '../models/display_options'
import { definePhoneWidePreference } from './preference_store'

// Display preferences that several features use. Preferences of a single feature are in its own folder.

/** How the list of cameras is displayed. Undefined until the user selects a view: until then the app decides. */
export const camerasViewMode = definePhoneWidePreference(
  'cameras_view_mode',
  z.optional(z.enum(camerasViewModes)),
  undefined,
)
export const measurementUnit = definePhoneWidePreference(
  'gallery_measurementUnit',
  z.enum(measurementUnits),
  'imperial',
)
export const galleryMode = definePhoneWidePreference('gallery_modes', z.enum(panoramaDisplayModes), 'instant')
/** Whether the user wants to see frames around the animals on photos. */
export const animalRecognitionBoxesPreference = definePhoneWidePreference('bounding_boxes_showing', z.boolean(), false)
export const galleryGroupedByDayPreference = definePhoneWidePreference('gallery_date_section', z.boolean(), true)
