/** Whether the app runs on canned answers in place of its cloud's. */
export type SpecialModeTypeModel = 'demo' | 'none'
