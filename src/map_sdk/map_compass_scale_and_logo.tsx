import { useObservableValue } from '../kernel/state'
import { addThousandsSeparators } from '../utils/text'
import { metersPerPixel } from './geometry/distances'
import styles from './map_compass_scale_and_logo.module.css'
import type { MapController } from './map_controller'
import type { MapViewport } from './map_view'
import { mapWidgetTexts } from './map_widget_texts'

interface MapCompassScaleAndLogoProps {
  readonly map: MapController
}

/** Compass, center target, scale bar and the logo of the map service. */
export function MapCompassScaleAndLogo({ map }: MapCompassScaleAndLogoProps) {
  const { compass, scaleBar, hasCenterTarget } = useObservableValue(map.ornaments)
  return (
    <>
      {compass && <Compass map={map} {...compass} />}
      {hasCenterTarget && <CenterTarget map={map} />}
      <div className={styles.foot}>
        <ServiceLogo map={map} />
        {scaleBar && <ScaleBar map={map} units={scaleBar} />}
      </div>
    </>
  )
}

const bearingOf = ({ bearing }: MapViewport) => Math.round(bearing)

function Compass({ map, top, right }: MapCompassScaleAndLogoProps & { readonly top: number; readonly right: number }) {
  const bearing = useObservableValue(map.view.cameraState, bearingOf)
  if (bearing === 0) return null
  return (
    <button
      type="button"
      className={styles.compass}
      style={{ top, right }}
      aria-label={mapWidgetTexts.north}
      onClick={() => map.view.moveCamera({ bearing: 0, isAnimated: true })}
    >
      <svg viewBox="0 0 24 24" width={32} height={32} style={{ rotate: `${-bearing}deg` }} aria-hidden="true">
        <path d="M12 2l4 10H8z" fill="var(--warning)" />
        <path d="M12 22l4-10H8z" fill="var(--primary)" />
      </svg>
    </button>
  )
}

/** Marks the map's center, which isn't the center of the screen while a sheet covers a part of the map. */
function CenterTarget({ map }: MapCompassScaleAndLogoProps) {
  const center = useObservableValue(map.view.cameraState, ({ center }) => map.view.screenPointOf(center))
  return <div className={styles.target} style={{ left: Math.round(center.x), top: Math.round(center.y) }} />
}

function ServiceLogo({ map }: MapCompassScaleAndLogoProps) {
  const { logoUrl } = map.view.services
  const isFromService = useObservableValue(map.view.base.shownMap) === 'wanted'
  // Without a connection, browsers would show a broken image if it had an `alt` text.
  return logoUrl && isFromService ? <img className={styles.logo} src={logoUrl} alt="" /> : null
}

const maxScaleWidthPx = 130
const units = {
  imperial: [
    { meters: 1609.344, name: 'mi' },
    { meters: 0.3048, name: 'ft' },
  ],
  metric: [
    { meters: 1000, name: 'km' },
    { meters: 1, name: 'm' },
  ],
} as const

/**
 * Returns the text and the width of the scale bar. The bar shows the longest round distance that fits, such as 200
 * ft.
 */
function scaleOf(metersPerPx: number, system: keyof typeof units) {
  const maxMeters = maxScaleWidthPx * metersPerPx
  const unit = units[system].find(({ meters }) => meters <= maxMeters) ?? units[system][1]
  const maxValue = maxMeters / unit.meters
  const power = 10 ** Math.floor(Math.log10(maxValue))
  const value = ([5, 2, 1].find(step => step * power <= maxValue) ?? 1) * power
  return {
    widthPx: Math.round((value * unit.meters) / metersPerPx),
    text: `${addThousandsSeparators(value)} ${unit.name}`,
  }
}

function ScaleBar({ map, units }: MapCompassScaleAndLogoProps & { readonly units: 'imperial' | 'metric' }) {
  const { widthPx, text } = useObservableValue(map.view.cameraState, ({ center, zoom }) =>
    scaleOf(metersPerPixel(center.lat, zoom), units),
  )
  return (
    <div className={styles.scale} style={{ width: widthPx }}>
      {text}
    </div>
  )
}
