import * as z from 'zod/mini'
import { camerasViewModes, measurementUnits, panoramaDisplayModes } from '../models/display_options'
import { definePreferenceForAllUsers } from './preference_store'

// Display preferences that several features use. Preferences of a single feature are in its own folder.

/** How the list of cameras is displayed. Undefined until the user selects a view: until then the app decides. */
export const camerasViewMode = definePreferenceForAllUsers(
  'cameras_view_mode',
  z.optional(z.enum(camerasViewModes)),
  undefined,
)
export const measurementUnit = definePreferenceForAllUsers(
  'gallery_measurementUnit',
  z.enum(measurementUnits),
  'imperial',
)
export const galleryMode = definePreferenceForAllUsers('gallery_modes', z.enum(panoramaDisplayModes), 'instant')
/** Whether the user wants to see frames around the animals on photos. */
export const animalRecognitionBoxesPreference = definePreferenceForAllUsers(
  'bounding_boxes_showing',
  z.boolean(),
  false,
)
export const galleryGroupedByDayPreference = definePreferenceForAllUsers('gallery_date_section', z.boolean(), true)
