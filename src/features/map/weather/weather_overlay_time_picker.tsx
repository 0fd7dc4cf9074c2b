import { Clock, CloudOff } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { getMinutesSince1970 } from '../../../kernel/clock'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { useTimeDependentValue } from '../../../kernel/use_time_dependent_value'
import { WeatherOverlayFactory } from '../../../map_sdk/drawing/weather_overlay_factory'
import type { MapController } from '../../../map_sdk/map_controller'
import screenReader from '../../../theme/screen_reader_only.module.css'
import text from '../../../theme/text.module.css'
import { fromMillisecondsSinceEpoch, localDateTime } from '../../../utils/camera_time'
import { Icon } from '../../../widgets/icons/icon'
import { Spinner } from '../../../widgets/touch/spinner'
import { formatHour, formatRelativeDate } from '../../../widgets/weather/weather_formats'
import { WeatherHourStrip, type WeatherHourStripItem } from '../../../widgets/weather/weather_hour_strip'
import { CameraMapBloc } from '../camera_map_bloc'
import type { MapInteractionMode } from '../map_page_button_or_overlay'
import { MapStyleBloc } from '../map_style_bloc'
import { HourPickerSheet } from './hour_picker_sheet'
import styles from './map_weather.module.css'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { getSelectableWeatherHours } from './selectable_hours'

const minuteMs = 60_000
const hourMs = 60 * minuteMs

const localTimeOf = (at: number) => localDateTime(fromMillisecondsSinceEpoch(at))

/** Shows the hour of the weather overlay on the map. A tap lets the user choose another hour. */
export function MapPickerWidget({ map }: { readonly map: MapController }) {
  const bloc = useDependency(CameraMapBloc)
  const styleBloc = useDependency(MapStyleBloc)
  const { weather, weatherTime } = useObservableValue(styleBloc.layers)
  const minute = useTimeDependentValue(getMinutesSince1970)
  // After the chosen hour has passed, show the current weather again.
  useEffect(() => {
    if (weatherTime !== undefined && weatherTime + hourMs <= minute * minuteMs) styleBloc.setWeatherTime(undefined)
  }, [styleBloc, weatherTime, minute])
  const overlay = map.getFeature(WeatherOverlayFactory)
  if (weather.length === 0 || !overlay) return null
  const at = weatherTime === undefined ? undefined : localTimeOf(weatherTime)
  const label = at ? `${formatRelativeDate(Temporal.PlainDate.from(at))}, ${formatHour(at)}` : texts.now
  return <TimeButton overlay={overlay} label={label} onOpen={() => bloc.setMode(weatherTimeMode)} />
}

interface TimeButtonProps {
  readonly overlay: WeatherOverlayFactory
  readonly label: string
  readonly onOpen: () => void
}

function TimeButton({ overlay, label, onOpen }: TimeButtonProps) {
  // If loading fails, the button says so: the map then has no overlay, which would look like dry weather.
  const hasFailed = useObservableValue(overlay.progress) === 'failed'
  const shown = hasFailed ? texts.notLoaded : label
  return (
    <>
      <button
        type="button"
        className={`${styles.pill} ${text.labelLarge}`}
        onClick={onOpen}
        {...getTestIdAttributes('cameraMap_weather_time', { label: texts.weatherAt(shown) })}
      >
        <OverlayProgress overlay={overlay} />
        {shown}
      </button>
      <p className={screenReader.only} role="status">
        {hasFailed && texts.weatherNotLoaded}
      </p>
    </>
  )
}

function OverlayError({ overlay }: Pick<TimeButtonProps, 'overlay'>) {
  return useObservableValue(overlay.progress) === 'failed' && <span role="status">{texts.notLoaded}</span>
}

/** Loading state of the overlay. The previous overlay stays until the new one is complete. */
function OverlayProgress({ overlay }: { readonly overlay: WeatherOverlayFactory }) {
  const progress = useObservableValue(overlay.progress)
  return progress === 'loading' ? <Spinner /> : <Icon of={progress === 'failed' ? CloudOff : Clock} size={20} />
}

/** Sheet to choose the hour of the weather overlay, from the current hour on. */
function WeatherTimeSheet({ map, onClose }: { readonly map: MapController; readonly onClose: () => void }) {
  const overlay = map.getFeature(WeatherOverlayFactory)
  const styleBloc = useDependency(MapStyleBloc)
  const [hours] = useState(() => getSelectableWeatherHours())
  const shown = useMemo(() => hours.map(toStripHour), [hours])
  const time = useObservableValue(styleBloc.layers, ({ weatherTime }) => weatherTime)
  const isOff = useObservableValue(styleBloc.layers, ({ weather }) => weather.length === 0)
  useEffect(() => {
    if (isOff) onClose()
  }, [isOff, onClose])
  const selected =
    time === undefined
      ? 0
      : Math.max(
          0,
          hours.findLastIndex(at => at <= time),
        )
  return (
    <HourPickerSheet
      title={texts.weatherForecast}
      sign={
        overlay && (
          <>
            <OverlayProgress overlay={overlay} />
            <OverlayError overlay={overlay} />
          </>
        )
      }
      onClose={onClose}
    >
      <WeatherHourStrip
        label={texts.hours}
        hours={shown}
        selected={selected}
        onSelect={index => styleBloc.setWeatherTime(index === 0 ? undefined : hours[index])}
      />
    </HourPickerSheet>
  )
}

const weatherTimeMode: MapInteractionMode = { Content: WeatherTimeSheet }

function toStripHour(at: number, index: number): WeatherHourStripItem {
  const localTime = localTimeOf(at)
  const date = Temporal.PlainDate.from(localTime)
  const hour = formatHour(localTime)
  return {
    key: at,
    date,
    label: index === 0 ? texts.now : `${formatRelativeDate(date)}, ${hour}`,
    content: <span className={text.titleMedium}>{index === 0 ? texts.now : hour}</span>,
  }
}
