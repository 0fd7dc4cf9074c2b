import { useRef } from 'react'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { MapController } from '../../../map_sdk/map_controller'
import { windDirectionFromDegrees } from '../../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../../models/gallery/wind_direction_texts'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import { WindFormatter } from '../../../utils/units'
import { mapWeatherTexts as texts } from './map_weather_texts'
import { MapWindBloc } from './map_wind_bloc'
import styles from './map_wind_rose.module.css'

/**
 * The highest wind speed for each number of arrows, in the user's unit. The first entry is for no wind, which has no
 * arrows.
 */
const maxSpeeds = [0, 6, 15, 25, 35, 45]

function arrowCount(speed: number): number {
  const step = maxSpeeds.findIndex(maxSpeed => Math.ceil(speed) <= maxSpeed)
  return step < 0 ? maxSpeeds.length : step
}

const ringRadius = 128
const arrowGap = 18

/**
 * Wind rose over the middle of the map. It shows in which direction the wind blows, and the area to which the wind
 * carries scent.
 */
export function MapWindRose({ map }: { readonly map: MapController }) {
  const { hours, selectedIndex } = useObservableValue(useDependency(MapWindBloc).state)
  const [unit] = useStoredPreference(measurementUnit)
  const bearing = useObservableValue(map.view.cameraState, ({ bearing }) => bearing)
  const { x, y } = useObservableValue(map.view.cameraState, ({ center }) => map.view.screenPointOf(center))
  const turn = useRef(0)
  const hour = hours.data?.[selectedIndex]
  // Missing data must not look like no wind or a north wind.
  if (hour?.windDirDeg === undefined || hour.windSpeedMi === undefined) return null
  const { windDirDeg, windSpeedMi } = hour
  // Turns the rose in the shorter direction: from 350° to 10° through north, not through south.
  turn.current += ((((windDirDeg + 180 - turn.current) % 360) + 540) % 360) - 180
  const wind = new WindFormatter(unit)
  const speed = Math.round(wind.toDisplayUnit(windSpeedMi))
  const arrows = arrowCount(wind.toDisplayUnit(windSpeedMi))
  const from = compassDirectionTexts[windDirectionFromDegrees(windDirDeg)].long
  return (
    <svg
      className={styles.rose}
      style={{ left: Math.round(x), top: Math.round(y) }}
      viewBox="-150 -150 300 300"
      role="img"
      aria-label={arrows === 0 ? texts.calm : texts.windOverMap(wind.format(windSpeedMi), from)}
      data-testid={`cameraMap_wind_direction_widget|speed:${speed};degrees:${Math.round(windDirDeg)}`}
    >
      <g transform={`rotate(${-bearing})`}>
        <circle r={ringRadius} className={styles.ring} />
        {(['N', 'E', 'S', 'W'] as const).map((point, quarter) => (
          <text
            key={point}
            className={styles.point}
            transform={`rotate(${quarter * 90}) translate(0 ${-ringRadius}) rotate(${bearing - quarter * 90})`}
          >
            {point}
          </text>
        ))}
        <g className={styles.wind} style={{ rotate: `${turn.current}deg` }}>
          {arrows > 0 && <path d="M0 0L-46 -108A117 117 0 0 1 46 -108z" className={styles.scent} />}
          {Array.from({ length: arrows }, (_, index) => (index - (arrows - 1) / 2) * arrowGap).map(at => (
            <Arrow key={at} at={at} />
          ))}
        </g>
      </g>
      <circle r="7" className={styles.place} data-testid="cameraMap_wind_direction_pin" />
      {arrows === 0 && (
        <text className={styles.point} y={32}>
          {texts.calm}
        </text>
      )}
    </svg>
  )
}

/** One of several parallel arrows. Each is as long as the ring allows, so the arrow in the middle is the longest. */
function Arrow({ at }: { readonly at: number }) {
  const reach = Math.sqrt((ringRadius - 18) ** 2 - at ** 2)
  const line = `M${at} ${reach}V${-reach}M${at - 7} ${-reach + 9}L${at} ${-reach}L${at + 7} ${-reach + 9}`
  return (
    <>
      <path d={line} className={styles.casing} />
      <path d={line} className={styles.stream} />
    </>
  )
}
