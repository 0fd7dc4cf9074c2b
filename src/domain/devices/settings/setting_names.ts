import { defineTexts, pluralizeWithCount } from '../../../kernel/texts'

// Names of settings and their values in the user interface.

export const unknownValueText = 'Not known to this app'

export const deviceSettingNameTexts = defineTexts({
  uploadFrequency: 'Send photos',
  uploadResolution: 'Size of sent photos',
  uploadTime: 'Start sending at',
  captureMode: 'Mode',
  photoResolution: 'Size of stored photos',
  photoBurst: 'Photos each time',
  burstInterval: 'Time between these photos',
  activeZones: 'Active zones',
  timeLapseDelay: 'Time between photos',
  timeLapseStart: 'Time lapse starts',
  timeLapseStop: 'Time lapse stops',
  videoLength: 'Video length',
  videoAudio: 'Record sound',
  photoDelay: 'Pause after motion',
  sensitivity: 'Motion sensitivity',
  pirRange: 'Range of the motion sensor',
  reduceBlur: 'Less blur at night',
  buckSpot: 'Buck spotting',
  falseTrigger: 'Skip empty photos',
  dvrMode: 'Overwrite the oldest photos',
  informationBar: 'Information bar',
  timezone: 'Time zone',
  timeFormat: 'Clock',
  operating: 'Active hours',
  temperatureUnits: 'Temperature',
  detectionZones: 'Detection zones',
})

export const onOffHighLowTexts = defineTexts({ on: 'On', off: 'Off', high: 'High', low: 'Low' })

/** Texts for the values of settings that have a fixed list of values. */
export const deviceSettingValueTexts = defineTexts({
  uploadFrequency: {
    instant: 'Right away',
    instantGroup: 'Right away, in groups',
    hourly: 'Every hour',
    every15Mins: 'Every 15 minutes',
    every30Mins: 'Every 30 minutes',
    every4Hours: 'Every 4 hours',
    twicePerDay: 'Twice a day',
    oncePerDay: 'Once a day',
    undefined: unknownValueText,
  },
  uploadResolution: {
    resolutions1280x720: '1280 × 720',
    resolutions640x360: '640 × 360',
    resolutions480x270: '480 × 270',
    high: 'Large',
    low: 'Small',
    undefined: unknownValueText,
  },
  captureMode: {
    image: 'Photos',
    timeLapse: 'Time lapse',
    video: 'Videos',
    panoramic360: '360° panorama',
    panoramic180: '180° panorama',
    focusShot: 'Zone where something moves',
    undefined: unknownValueText,
  },
  pirRange: {
    extended: 'Far',
    standard: 'Standard',
    progressive: 'Automatic',
    nearField: 'Near',
    undefined: unknownValueText,
  },
  reduceBlur: {
    standard: 'Standard',
    advanced: 'Strong',
    progressive: 'Automatic',
    undefined: unknownValueText,
  },
  batteryType: {
    alkaline: 'Alkaline',
    lithium: 'Lithium',
    lithiumCartridge: 'Lithium cartridge',
    lead12Volt: 'Lead, 12 V',
    lead6Volt: 'Lead, 6 V',
    lithium12Volt: 'Lithium, 12 V',
    lithium6Volt: 'Lithium, 6 V',
    none: 'None',
    undefined: unknownValueText,
  },
  falseTrigger: { off: 'Off', lite: 'Some', smart: 'Most', undefined: unknownValueText },
  timeFormat: { clock12h: '12-hour', clock24h: '24-hour', undefined: unknownValueText },
  temperatureUnits: { fahrenheit: 'Fahrenheit', celsius: 'Celsius', undefined: unknownValueText },
  operating: {
    always: 'Day and night',
    scheduled: 'Set hours',
    day: 'By day',
    night: 'By night',
    alwaysActive: '24 hours',
    undefined: unknownValueText,
  },
})

export const deviceSettingUnitTexts = defineTexts({
  megapixels: (count: string) => `${count} MP`,
  photos: (count: number) => pluralizeWithCount(count, 'photo', 'photos'),
  seconds: (count: number) => pluralizeWithCount(count, 'second', 'seconds'),
})

export const carrierNames = defineTexts({ att: 'AT&T', verizon: 'Verizon', revX: 'RevX', unknown: 'Unknown' })
