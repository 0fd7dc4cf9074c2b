/** How the gallery shows the parts of a panorama, in the order of the settings page. */
export const panoramaDisplayModes = ['instant', 'triggeredzone', 'panoramic', 'smooth'] as const

export const camerasViewModes = ['list', 'listByGroup', 'item', 'itemByGroup'] as const
export type CamerasViewMode = (typeof camerasViewModes)[number]

export const measurementUnits = ['imperial', 'metric'] as const
export type MeasurementUnit = (typeof measurementUnits)[number]
