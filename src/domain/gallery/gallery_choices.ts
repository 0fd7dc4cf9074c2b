import * as z from 'zod/mini'
import { userChoice } from '../../storage/choices'

// What the gallery remembers from one visit to the next.

const Numbers = z.record(z.string(), z.number())
const Dates = z.record(z.string(), z.string())

/** How many media each kept first page had behind it. */
export const mediaCounts = userChoice('gallery_initial_page_counts', Numbers, {})
/** How many have come since. */
export const newMediaCounts = userChoice('new_image_count', Numbers, {})

export const lastSeenDate = userChoice('last_seen_date', z.nullable(z.string()), null)
/** When each camera's media were last seen, by the cloud's number of the camera. */
export const cameraLastSeenDates = userChoice('camera_last_seen_map', Dates, {})
export const sessionLastSeenDate = userChoice('last_seen_session_date', z.nullable(z.string()), null)
