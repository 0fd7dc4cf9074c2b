import { type CSSProperties, useMemo } from 'react'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { MapController } from '../../../map_sdk/map_controller'
import type { MeasurementUnit } from '../../../models/display_options'
import type { WeatherPeriodHourlyModel } from '../../../models/weather/weather_models'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { localDateTime } from '../../../utils/camera_time'
import { WindFormatter } from '../../../utils/units'
import { CommonErrorWidget } from '../../../widgets/states/loadable_view'
import { Spinner } from '../../../widgets/touch/spinner'
import {
  formatHour,
  formatMeasurementOrDash,
  formatRelativeDate,
  getTodayAtWeatherLocation,
  isOutsidePhoneTimeZone,
} from '../../../widgets/weather/weather_formats'
import { WeatherHourStrip, type WeatherHourStripItem } from '../../../widgets/weather/weather_hour_strip'
import { HourPickerSheet } from './hour_picker_sheet'
import styles from './map_weather.module.css'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { MapWindBloc } from './map_wind_bloc'
import { WindArrow } from './wind_arrow'

/** Sheet with the wind for each hour. The wind rose on the map shows the wind of the selected hour. */
export function WindSheet({ map, onClose }: { readonly map: MapController; readonly onClose: () => void }) {
  const bloc = useDependency(MapWindBloc)
  const { hours, selectedIndex } = useObservableValue(bloc.state)
  const [unit] = useStoredPreference(measurementUnit)
  const shown = useMemo(() => hours.data?.map(hour => toStripHour(hour, unit)), [hours.data, unit])
  const [first] = hours.data ?? []
  const bearing = useObservableValue(map.view.cameraState, ({ bearing }) => Math.round(bearing))
  const localTimeNote = first && isOutsidePhoneTimeZone(first.datetime) && (
    <span className={text.bodySmall}>{texts.placeClock}</span>
  )
  return (
    <HourPickerSheet
      title={texts.windAnalysis}
      sign={localTimeNote}
      onClose={onClose}
      testId="windDirectionBottomSheet"
    >
      {shown ? (
        <div style={{ '--map-bearing': `${bearing}deg` } as CSSProperties}>
          <WeatherHourStrip
            key={shown[0]?.key}
            label={texts.hours}
            hours={shown}
            selected={selectedIndex}
            onSelect={index => bloc.onItemSelected(index)}
            testId="windDirectionBottomSheet"
          />
        </div>
      ) : hours.status === 'failed' ? (
        <CommonErrorWidget failed={texts.windError} onRetry={() => void bloc.forecast.value?.reload()} />
      ) : (
        <p className={`${styles.waiting} ${text.bodyMedium}`} role="status">
          <Spinner />
          {texts.windLoading}
        </p>
      )}
    </HourPickerSheet>
  )
}

/**
 * Converts an hour of the forecast for display, in the local time of the place: the phone may be in another time zone.
 */
function toStripHour(hour: WeatherPeriodHourlyModel, unit: MeasurementUnit): WeatherHourStripItem {
  const { datetime, windDirDeg, windDir = '', windSpeedMi } = hour
  const localTime = localDateTime(datetime)
  const date = Temporal.PlainDate.from(localTime)
  const speed = formatMeasurementOrDash(new WindFormatter(unit), windSpeedMi)
  const isCalm = speed.startsWith('0 ')
  return {
    key: datetime.epochMs,
    testId: `windDirectionBottomSheet_hour_chip|dateTime:${Temporal.PlainDateTime.from(localTime)}`,
    date,
    label: [
      formatRelativeDate(date, getTodayAtWeatherLocation(datetime)),
      formatHour(localTime),
      isCalm ? speed : `${windDir} ${speed}`,
    ].join(', '),
    content: (
      <>
        <span
          className={text.bodySmall}
          {...getTestIdAttributes('windDirectionBottomSheet_hour_chip_time', { value: formatHour(localTime) })}
        >
          {formatHour(localTime)}
        </span>
        {isCalm ? (
          <span style={{ height: 24 }} />
        ) : (
          <WindArrow
            from={windDirDeg}
            size={24}
            testId={`windDirectionBottomSheet_hour_chip_icon|degrees:${windDirDeg}`}
          />
        )}
        <span
          className={text.titleSmall}
          {...getTestIdAttributes('windDirectionBottomSheet_hour_chip_speed', { value: speed.replace(/\s/, '') })}
        >
          {speed}
        </span>
        <span
          className={text.bodySmall}
          {...getTestIdAttributes('windDirectionBottomSheet_hour_chip_direction', { value: windDir })}
        >
          {isCalm ? ' ' : windDir}
        </span>
      </>
    ),
  }
}
