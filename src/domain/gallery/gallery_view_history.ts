import * as z from 'zod/mini'
import { defineUserPreference } from '../../storage/preference_store'

// Values that the gallery stores between visits.

const Numbers = z.record(z.string(), z.number())
const Dates = z.record(z.string(), z.string())

/** The last known total number of media in each gallery. */
export const storedTotalMediaCounts = defineUserPreference('gallery_initial_page_counts', Numbers, {})
/** For each gallery: the number of media that have arrived since the gallery was last loaded. */
export const storedNewMediaCounts = defineUserPreference('new_image_count', Numbers, {})

export const galleryLastSeenDate = defineUserPreference('last_seen_date', z.nullable(z.string()), null)
/** For each camera's cloud ID: when the user last saw the camera's photos and videos. */
export const cameraLastSeenDates = defineUserPreference('camera_last_seen_map', Dates, {})
export const lastGalleryVisitDate = defineUserPreference('last_seen_session_date', z.nullable(z.string()), null)
