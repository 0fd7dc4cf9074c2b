import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { ChangedEvent } from '../../models/camera/changed_event'
import { type AppDeviceWeatherModel, isWeatherEmpty } from '../../models/camera/device_weather'
import { ActionsWidget, type CardAction, cardActions } from './card_actions'
import { RwsInfoWidget } from './rws_info_widget'

/** What a card shows when it is opened. */
export interface CardDetails {
  readonly weather: AppDeviceWeatherModel | undefined
  readonly actions: readonly CardAction[]
}

/** Undefined when there is nothing to open. */
export function detailsOf(camera: AppCameraModel, events: readonly ChangedEvent[]): CardDetails | undefined {
  const weather = camera.weatherData && !isWeatherEmpty(camera.weatherData) ? camera.weatherData : undefined
  const actions = cardActions.filter(({ isOffered }) => isOffered(camera, events))
  return weather || actions.length > 0 ? { weather, actions } : undefined
}

const readingRows = 3
const readingRowPx = 32
const actionRowPx = 48
/** With large text two don't fit beside each other. */
const narrowestActionPx = 136
const gapPx = 8
const edgePx = 12

/** As the style sheets have it: the list knows the height of an open card before it is drawn. */
export function detailsHeight({ weather, actions }: CardDetails, textScale: number, cardPx: number): number {
  const readings = weather ? readingRows * readingRowPx * textScale + gapPx : 0
  const half = (cardPx - 2 * edgePx - gapPx) / 2
  const rows = Math.ceil(actions.length / (half < narrowestActionPx * textScale ? 1 : 2))
  return readings + (rows > 0 ? rows * (actionRowPx * textScale + gapPx) + gapPx : 0)
}

interface DetailsProps {
  readonly camera: AppCameraModel
  readonly details: CardDetails
}

export function CardDetailsWidget({ camera, details: { weather, actions } }: DetailsProps) {
  return (
    <>
      {weather && <RwsInfoWidget weather={weather} />}
      {actions.length > 0 && <ActionsWidget camera={camera} actions={actions} />}
    </>
  )
}
