import type { DeviceCardAction } from '../../../domain/home/device_card_button_or_notice'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { AppDeviceWeatherModel } from '../../../models/camera/device_weather'
import { RwsInfoWidget } from '../../../widgets/remote_weather_station/rws_info_widget'
import { ActionsWidget } from '../actions/actions_widget'
import { getDeviceActivationNotice } from './device_status_notices'

/** The details of an expanded device card. */
interface CardDetails {
  readonly weather: AppDeviceWeatherModel | undefined
  readonly actions: readonly DeviceCardAction[]
}

const noReadings = AppDeviceWeatherModel.parse({})

/**
 * The details that a device's card shows when it's expanded. Undefined if there are none, so that the card can't be
 * expanded.
 */
export function getExpandedDeviceCardDetails(
  camera: AppCameraModel,
  offered: readonly DeviceCardAction[],
): CardDetails | undefined {
  const isInOperation = !getDeviceActivationNotice(camera)
  // Reserve space for weather readings that are still missing, so that the card doesn't grow when they arrive.
  const weather =
    isInOperation && deviceTypeOf(camera.model) === 'weatherStation' ? (camera.weatherData ?? noReadings) : undefined
  const actions = offered.filter(({ isShownOutOfService }) => isInOperation || isShownOutOfService)
  return weather || actions.length > 0 ? { weather, actions } : undefined
}

/**
 * The layout of a card. `list`: a compact row. `item`: a large photo. `readings`: a compact row for a weather
 * station, with its readings always visible below.
 */
export type DeviceCardLayoutType = 'list' | 'item' | 'readings'

/**
 * Returns the details that a device's card currently shows: all if it's expanded, else at most the weather readings.
 */
export const getVisibleDeviceCardDetails = (
  details: CardDetails,
  isExpanded: boolean,
  layout: DeviceCardLayoutType,
): CardDetails => (isExpanded ? details : { weather: layout === 'readings' ? details.weather : undefined, actions: [] })

interface DeviceCardDetailsSectionProps {
  readonly camera: AppCameraModel
  readonly details: CardDetails
}

export function DeviceCardDetailsSection({ camera, details: { weather, actions } }: DeviceCardDetailsSectionProps) {
  return (
    <>
      {weather && <RwsInfoWidget weather={weather} />}
      {actions.length > 0 && <ActionsWidget camera={camera} actions={actions} />}
    </>
  )
}
