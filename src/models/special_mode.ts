/** Whether the app runs without its cloud: on canned answers, or on what it has kept. */
export type SpecialModeTypeModel = 'demo' | 'offline' | 'none'

/** In a special mode a banner over the page says so. */
export const showsBanner = (mode: SpecialModeTypeModel): boolean => mode !== 'none'
