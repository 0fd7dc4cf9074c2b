/*
 * Presents the map's layer choices in a dialog: a tile per available style, a month row for the
 * monthly satellite images, and switches for overlays. The drawer keeps no choices itself. It
 * reads them from the `MapStyleBloc` in its argument and hands each change straight back, so the
 * observed values bring the new state to tiles and switches. Feature flags, region and plan decide
 * what is offered. Without a plan, a hint about what a plan adds can take the place of the overlay
 * switches.
 */
import { CalendarDays, ChevronLeft, ChevronRight } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { AppConfig } from '../../kernel/app_config'
import type { DialogProps } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { firstSatelliteImageMonth } from '../../map_sdk/drawing/monthly_satellite_overlay_factory'
import text from '../../theme/text.module.css'
import { Switch } from '../../widgets/fields/switch'
import { useDialogAccessibleName } from '../../widgets/frames/dialog_accessible_name'
import { Contour } from '../../widgets/icons/assets/map'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { IconButton } from '../../widgets/touch/button'
import styles from './camera_map_drawer.module.css'
import {
  getAvailableMapStyles,
  getAvailableWeatherOverlays,
  isMonthlySatelliteMapAvailable,
  latestSatelliteMonth,
  type MapStyle,
  type MapWeatherType,
} from './map_layers'
import type { MapStyleBloc } from './map_style_bloc'
import { mapStylePreviewBackgrounds } from './map_style_preview_backgrounds'
import { mapTexts as texts } from './map_texts'
import { formatMonthAndYear, useChooseSatelliteImageMonth } from './use_choose_satellite_month'
import { mapWeatherTexts } from './weather/map_weather_texts'
import { weatherLayerIcons } from './weather/weather_layer_icons'

interface DrawerArgument {
  readonly bloc: MapStyleBloc
  /** Whether the user can also choose overlays. The location editor has none. */
  readonly hasOverlays: boolean
  /**
   * Called for every press on a tile, including the one already selected.
   */
  readonly onStyleChosen: (style: MapStyle) => void
}

/**
 * Names for analytics, separate from the texts on the screen. Snow, for example, is reported as
 * `Map Layers_Overlays_Snow Accumulation`. The record type makes the compiler demand a name when a
 * weather type is added.
 */
const reportedWeather: Readonly<Record<MapWeatherType, string>> = {
  temperature: 'Temperature',
  precipitation: 'Precipitation',
  drought: 'Drought Monitors',
  snow: 'Snow Accumulation',
  fire: 'Current',
  radar: 'Radar',
  outlook: 'Outlook',
}

/** Lets the user choose the map style and overlays. The map behind it changes immediately. */
export default function CameraMapDrawer({ argument }: DialogProps<DrawerArgument>) {
  const { bloc, hasOverlays, onStyleChosen } = argument
  const gatekeeper = useDependency(Gatekeeper)
  const analytics = useDependency(AnalyticsUseCase)
  useDialogAccessibleName(texts.mapLayers)
  // The value isn't used here, but observing it renders the drawer again when the flags change.
  // The checks below ask the gatekeeper directly and would otherwise keep showing their old
  // answers.
  useObservableValue(gatekeeper.flags)
  const { style, hasContours, weather } = useObservableValue(bloc.layers)
  const hasPlan = useObservableValue(bloc.hasPlan)
  const isRegionFeatureOn = (key: string) => gatekeeper.isRegionFeatureOn(key)
  const hasContourLines = isRegionFeatureOn('map_countour_lines_overlay')
  const weatherLayers = getAvailableWeatherOverlays(isRegionFeatureOn)
  const region = AppConfig.userRegion
  const hasMonthlySatellite = isMonthlySatelliteMapAvailable(gatekeeper)
  // Takes the plan as a parameter, since the hint compares the styles with and without one. If
  // both lists are equally long, the hint doesn't mention landowners.
  const getStyles = (hasPlan: boolean) =>
    getAvailableMapStyles({ hasPlan, region, isRegionFeatureOn, hasMonthlySatellite })
  const offered = getStyles(hasPlan)
  // Outside the US, a plan may add only some of these layers, or none.
  const addedByPlan = [
    ...(getStyles(true).length > getStyles(false).length ? (['landowners'] as const) : []),
    ...(hasContourLines ? (['contour lines'] as const) : []),
    ...(weatherLayers.length > 0 ? (['weather'] as const) : []),
  ]
  // Hands the style to the bloc before the drawer's caller hears of it. Of the styles, only the
  // monthly satellite images are reported to analytics.
  const choose = (chosen: MapStyle) => {
    bloc.selectStyle(chosen)
    if (chosen === 'monthlySatellite') analytics.track('Map Monthly_Satellite')
    onStyleChosen(chosen)
  }
  const report = (overlay: string, isOn: boolean) =>
    analytics.track(`Map Layers_Overlays_${overlay}`, { Status: isOn ? 'Active' : 'Inactive' })

  return (
    <div className={styles.drawer}>
      <h2 className={text.titleMedium}>{texts.mapLayersBase}</h2>
      <div className={styles.tiles} role="radiogroup" aria-label={texts.mapLayersBase}>
        {offered.map(each => (
          // biome-ignore lint/a11y/useSemanticElements: a tile with a sample of the map, not a mark with a word
          <button
            key={each}
            type="button"
            role="radio"
            aria-checked={each === style}
            className={styles.tile}
            onClick={() => choose(each)}
            {...getTestIdAttributes(`cameraMap_style_${each}`)}
          >
            <span className={styles.sample} style={{ background: mapStylePreviewBackgrounds[each] }} />
            <span className={text.bodySmall}>{texts.mapLayer[each]}</span>
          </button>
        ))}
      </div>
      {style === 'monthlySatellite' && <MonthRow bloc={bloc} />}
      {hasOverlays && !hasPlan && addedByPlan.length > 0 && (
        <p className={`${styles.hint} ${text.bodyMedium}`}>{texts.withPlan(addedByPlan)}</p>
      )}
      {hasOverlays && hasPlan && (hasContourLines || weatherLayers.length > 0) && (
        <>
          <h2 className={text.titleMedium}>{texts.mapLayersOverlays}</h2>
          {hasContourLines && (
            <OverlayRow
              name={texts.contours}
              icon={Contour}
              isOn={hasContours}
              onChange={isOn => {
                bloc.setContours(isOn)
                report('Contour', isOn)
              }}
            />
          )}
          {weatherLayers.map(type => (
            <OverlayRow
              key={type}
              icon={weatherLayerIcons[type]}
              name={texts.mapOverlay[type]}
              isOn={weather.includes(type)}
              onChange={isOn => {
                // Passes the state that the user wants instead of toggling. The drawer turns off
                // no other layer here, so which ones may be on together is up to the bloc.
                bloc.setWeather(type, isOn)
                report(reportedWeather[type], isOn)
              }}
            />
          ))}
        </>
      )}
    </div>
  )
}

interface OverlayRowProps {
  readonly name: string
  readonly icon: IconComponent
  readonly isOn: boolean
  /**
   * Receives the wanted state. The row doesn't store it, so the parent has to pass the new `isOn`.
   */
  readonly onChange: (isOn: boolean) => void
}

/**
 * The label encloses the switch, so the visible name also names the control for screen readers,
 * and a press on the name or icon reaches the switch.
 */
function OverlayRow({ name, icon, isOn, onChange }: OverlayRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control
    <label className={`${styles.row} ${text.bodyLarge}`}>
      <Icon of={icon} />
      <span>{name}</span>
      <Switch isOn={isOn} onChange={onChange} />
    </label>
  )
}

/** Lets the user choose the month of the satellite images, with arrows or a date picker. */
function MonthRow({ bloc }: { readonly bloc: MapStyleBloc }) {
  const analytics = useDependency(AnalyticsUseCase)
  const month = useObservableValue(bloc.layers, ({ month }) => month)
  const choose = useChooseSatelliteImageMonth(bloc)
  const name = formatMonthAndYear(month)
  // Moves by whole months, also across years: `step(-1)` in January 2024 gives December 2023. It
  // doesn't check the range; the `disabled` conditions of the arrows do.
  const step = (months: number) => {
    const next = month.add({ months })
    bloc.selectMonth(next)
    // Reports `next`, because `month` still holds the value of this render.
    analytics.track('Map Monthly_Satellite_pick', { 'Selected Year and Month': formatMonthAndYear(next) })
  }
  // `compare` returns -1, 0 or 1. With `<= 0`, the left arrow is already disabled at the first
  // month that has images, and with `>= 0` the right one at the latest month, so neither can step
  // past the end.
  const { compare, from } = Temporal.PlainYearMonth
  return (
    <>
      <p className={`${styles.hint} ${text.bodyMedium}`}>{texts.monthlySatelliteInfoText}</p>
      <div className={styles.month}>
        <IconButton
          icon={ChevronLeft}
          aria-label={texts.monthBefore}
          disabled={compare(month, from(firstSatelliteImageMonth)) <= 0}
          onClick={() => step(-1)}
        />
        <span className={text.bodyLarge} role="status">
          {name}
        </span>
        <IconButton
          icon={ChevronRight}
          aria-label={texts.monthAfter}
          disabled={compare(month, latestSatelliteMonth()) >= 0}
          onClick={() => step(1)}
        />
        <IconButton icon={CalendarDays} aria-label={mapWeatherTexts.chooseMonth(name)} onClick={() => void choose()} />
      </div>
    </>
  )
}
