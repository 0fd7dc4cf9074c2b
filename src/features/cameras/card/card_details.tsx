import type { ActionPart } from '../../../domain/home/card_part'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { AppDeviceWeatherModel } from '../../../models/camera/device_weather'
import { RwsInfoWidget } from '../../../widgets/weather/rws_info_widget'
import { ActionsWidget } from '../actions/actions_widget'
import { activationNotice } from './device_condition'

/** What a card shows when it is opened. */
interface CardDetails {
  readonly weather: AppDeviceWeatherModel | undefined
  readonly actions: readonly ActionPart[]
}

const noReadings = AppDeviceWeatherModel.parse({})

/** Undefined when there is nothing to open. */
export function detailsOf(camera: AppCameraModel, offered: readonly ActionPart[]): CardDetails | undefined {
  const isAtWork = !activationNotice(camera)
  // What it hasn't told yet has its place: the card mustn't grow when the readings come.
  const weather =
    isAtWork && deviceTypeOf(camera.model) === 'weatherStation' ? (camera.weatherData ?? noReadings) : undefined
  const actions = offered.filter(({ isForIdle }) => isAtWork || isForIdle)
  return weather || actions.length > 0 ? { weather, actions } : undefined
}

/** As a row, with a large photo, or as a row with a station's readings, which need no asking for among large photos. */
export type CardLayout = 'list' | 'item' | 'readings'

/** What of it shows at present. */
export const shownDetails = (details: CardDetails, isExpanded: boolean, layout: CardLayout): CardDetails =>
  isExpanded ? details : { weather: layout === 'readings' ? details.weather : undefined, actions: [] }

const readingCount = 6
const readingRowPx = 32
const actionRowPx = 48
/** With large text two don't fit beside each other. */
const narrowestPx = 136
const gapPx = 8
const edgePx = 12

/** As the style sheets have it: the list knows the height of an open card before it is drawn. */
export function detailsHeight({ weather, actions }: CardDetails, textScale: number, cardPx: number): number {
  const half = (cardPx - 2 * edgePx - gapPx) / 2
  const inRow = half < narrowestPx * textScale ? 1 : 2
  const readings = weather ? (readingCount / inRow) * readingRowPx * textScale + gapPx : 0
  const rows = Math.ceil(actions.length / inRow)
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
