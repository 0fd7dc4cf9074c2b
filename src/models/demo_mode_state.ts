/** Whether the app is in demo mode, in which prepared responses replace those of the server. */
export type SpecialModeTypeModel = 'demo' | 'none'
