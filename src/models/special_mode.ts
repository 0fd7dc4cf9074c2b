/** Whether the app is in demo mode, with canned responses. */
export type SpecialModeTypeModel = 'demo' | 'none'
