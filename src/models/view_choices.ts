/** How the parts of a panorama take turns in the gallery, in the order of the settings page. */
const galleryModes = ['instant', 'triggeredzone', 'panoramic', 'smooth'] as const
export type GalleryModes = (typeof galleryModes)[number]

const measurementUnits = ['imperial', 'metric'] as const
export type MeasurementUnit = (typeof measurementUnits)[number]

/** What is stored may be missing, or from another version of the app. */
export const findGalleryMode = (stored: string | undefined): GalleryModes =>
  galleryModes.find(mode => mode === stored) ?? 'instant'

export const findMeasurementUnit = (stored: string | undefined): MeasurementUnit =>
  measurementUnits.find(unit => unit === stored) ?? 'imperial'
