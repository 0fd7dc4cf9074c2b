/** Whether the app runs without its cloud: on canned answers, or on what it has kept. */
export type SpecialModeTypeModel = 'demo' | 'offline' | 'none'
