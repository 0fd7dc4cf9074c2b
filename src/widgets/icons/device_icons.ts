import { createCircleSvgPath, createIcon } from './create_icon'

const strap = 'M2 8h3M19 8h3'
export const TrailCameraIcon = createIcon(
  'trail-camera',
  `M7 3h10a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2M9 17h6${strap}${createCircleSvgPath(12, 10, 3)}`,
)
export const TrailCamera360Icon = createIcon(
  'trail-camera-360',
  `M6 6a6 3 0 0 0 12 0a6 3 0 0 0-12 0v12a6 3 0 0 0 12 0V6M9 14h.01M12 15h.01M15 14h.01`,
)

const hopper = 'M6 3h12v8l-4 4h-4l-4-4z'
const legs = 'M8 13l-3 8M16 13l3 8'
export const FeederIcon = createIcon('feeder', `${hopper}${legs}M12 15v3M10 18h4`)

/** Hopper with its feed level. It is drawn larger than the hopper in the icon `FeederIcon`. */
/* @__NO_SIDE_EFFECTS__ */
function hopperLevel(percent: number) {
  const height = 0.1 * percent
  return createIcon(`hopper-${percent}`, 'M5 3h14v13l-4 5H9l-4-5z', `M8 ${16 - height}h8v${height}l-2 2h-4l-2-2z`)
}

export const Hopper5PercentFullIcon = hopperLevel(5)
export const Hopper10PercentFullIcon = hopperLevel(10)
export const Hopper20PercentFullIcon = hopperLevel(20)
export const Hopper40PercentFullIcon = hopperLevel(40)
export const Hopper60PercentFullIcon = hopperLevel(60)
export const Hopper80PercentFullIcon = hopperLevel(80)
export const Hopper100PercentFullIcon = hopperLevel(100)
export const HopperLevelUnknownIcon = createIcon(
  'hopper-pending',
  'M5 3h14v13l-4 5H9l-4-5zM9 11h.01M12 11h.01M15 11h.01',
)

export const WeatherStationIcon = createIcon(
  'weather-station',
  `M12 6v15M8 21h8M7 6h10M12 13h6v4h-6${createCircleSvgPath(5, 6, 2)}${createCircleSvgPath(19, 6, 2)}`,
)

const card = 'M7 2h7l5 5v13a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2'

export const SdCardIcon = createIcon('sd-card', `${card}M9 6v3M13 6v3`)

/** Creates an icon of an SD card that shows how much of the card is used. */
/* @__NO_SIDE_EFFECTS__ */
function sdCard(percent: number) {
  const height = 0.1 * percent
  return createIcon(`sd-card-${percent}`, card, `M8 ${19 - height}h8v${height}h-8z`)
}

export const SdCard10PercentFullIcon = sdCard(10)
export const SdCard25PercentFullIcon = sdCard(25)
export const SdCard50PercentFullIcon = sdCard(50)
export const SdCard75PercentFullIcon = sdCard(75)
export const SdCard90PercentFullIcon = sdCard(90)
export const SdCard100PercentFullIcon = sdCard(100)
export const SdCardUsageUnknownIcon = createIcon('sd-card-pending', `${card}M9 14h.01M12 14h.01M15 14h.01`)
export const SdCardErrorIcon = createIcon('sd-card-erase', `${card}M9.5 11.5l5 5M14.5 11.5l-5 5`)
/** SD card on which new photos overwrite the oldest ones. */
export const SdCardOverwritingIcon = createIcon('sd-card-dvr', `${card}M15 13a3 3 0 1 0 0 3M15.5 11v2.5H13`)

/** The icon set's plug, redrawn as a single path to save elements, since it is on nearly every device card. */
export const ExternalBatteryLevelUnknownIcon = createIcon(
  'aux-pending',
  'M9 8V2M15 8V2M12 22v-5M17 8a1 1 0 0 1 1 1v4a4 4 0 0 1-4 4h-4a4 4 0 0 1-4-4V9a1 1 0 0 1 1-1z',
)
