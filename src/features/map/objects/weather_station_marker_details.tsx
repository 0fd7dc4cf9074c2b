import { useRef } from 'react'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { getMarkerCoordinates, type MarkerModel } from '../../../models/map_objects/marker_model'
import { parseMarkerKind } from '../../../models/map_objects/marker_types'
import { LocationWeatherDetails } from '../weather/location_weather_details'
import { RainStationInfoWidget } from '../weather/rain_station_info_widget'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { DatePickerRow } from './date_time_rows'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import {
  changeRainChartStartDay,
  createDraftFromSavedMarker,
  getRainChartMaxEndDate,
  type RainChartDateRange,
} from './marker_draft'
import styles from './object_sheet.module.css'
import { mapObjectTexts as texts } from './objects_texts'

interface WeatherStationMarkerDetailsProps {
  readonly marker: MarkerModel
  readonly isShared: boolean
}

/** The weather at a weather station marker, or the rainfall at a rain station marker. */
export function WeatherStationMarkerDetails({ marker, isShared }: WeatherStationMarkerDetailsProps) {
  if (parseMarkerKind(marker.category).subtype !== 'weatherStation') return isShared ? null : <Rain marker={marker} />
  return (
    <div className={styles.bleed}>
      <LocationWeatherDetails point={getMarkerCoordinates(marker)} />
    </div>
  )
}

function Rain({ marker }: { readonly marker: MarkerModel }) {
  const range = createDraftFromSavedMarker(marker).rain
  const change = useChangeRange(marker)
  const start = Temporal.PlainDate.from(range.start)
  const end = Temporal.PlainDate.from(range.end)
  return (
    <div className={styles.bleed}>
      <DatePickerRow
        label={texts.rainFrom}
        day={range.start}
        onChange={day => void change(changeRainChartStartDay(range, day))}
      />
      <DatePickerRow
        label={texts.rainTo}
        day={range.end}
        first={start}
        last={getRainChartMaxEndDate(range.start)}
        onChange={day => void change({ ...range, end: day })}
      />
      <RainStationInfoWidget point={getMarkerCoordinates(marker)} start={start} end={end} />
    </div>
  )
}

/**
 * Returns a function that changes the period of a rain station's chart. The period is part of the marker, so the
 * function saves the marker immediately.
 */
function useChangeRange(marker: MarkerModel): (range: RainChartDateRange) => Promise<void> {
  const { markers } = useDependency(MapObjectsUseCase)
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const latest = useRef<AbortController>(undefined)
  return async ({ start, end }) => {
    // The user may have stopped waiting for the previous change, which mustn't replace this one.
    latest.current?.abort()
    latest.current = new AbortController()
    const { signal } = latest.current
    const rainStationInfo = { startDate: `${start}T00:00:00`, endDate: `${end}T00:00:00` }
    const save = async () => {
      try {
        return await markers.update({ ...marker, rainStationInfo }, [], signal)
      } catch (error) {
        // If another phone has changed the marker in the meantime, load its new version and save the chart's period
        // there.
        const newerVersion = AppFailure.from(error).isNotFound ? await markers.findNewerVersion(marker) : undefined
        if (!newerVersion || newerVersion.markerId === marker.markerId) throw error
        return markers.update({ ...newerVersion, rainStationInfo }, [], signal)
      }
    }
    const saving = save().then(
      saved => {
        const { value } = editor.state
        if (value.kind === 'marker' && value.object.markerId === marker.markerId) editor.openMarker(saved)
      },
      error => feedback.showFailure(error, texts.markerNotSaved),
    )
    // This promise rejects if the user stops waiting. The error can be ignored, since `saving` handles both success and
    // failure.
    await feedback.whileLoading(saving).catch(() => {})
  }
}
