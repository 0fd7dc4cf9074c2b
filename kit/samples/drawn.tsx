/*
 * Renders compasses, a ruler, zone pickers, page dots, chips and clip shapes with inputs picked to
 * show their variants. The default export keeps no state; Flowers, Compass and Periods each hold
 * what their own controls change. So the two compasses turn independently, while the two zone
 * pickers share one selection and the date selector shares a controller with its pager. The
 * remaining components only supply a background, a width or a row.
 */
import { type ReactNode, useState } from 'react'
import { WrapCounterWidget } from '../../src/features/gallery_filter/wrap_counter_widget'
import { HexagonSectionWidget } from '../../src/features/live_view/camera_direction_zones/hexagon_section_widget'
import { BottomCompassWidget } from '../../src/features/map/instruments/bottom_compass_widget'
import { CompassWidget } from '../../src/features/map/instruments/compass_widget'
import { RulerWidget } from '../../src/features/map/instruments/ruler_widget'
import { CameraSeriesIconWidget } from '../../src/features/onboarding/camera_series_icon_widget'
import { ChamomileWidget } from '../../src/widgets/camera_zone_picker/chamomile_widget'
import { createRoundedPolygonSvgPath, upperRightTriangleClipPath } from '../../src/widgets/graphical_controls/geometry'
import { TrailCameraIcon } from '../../src/widgets/icons/device_icons'
import { HorizontalDotsIndicatorWidget } from '../../src/widgets/pager/horizontal_dots_indicator_widget'
import { PagerController } from '../../src/widgets/pager/pager_controller'
import { SwipeablePager } from '../../src/widgets/pager/swipeable_pager'
import { CalendarDateSelectorWidget } from '../../src/widgets/pickers/calendar_date_selector_widget'
import { State } from '../state'

export const title = 'Drawn controls'

/**
 * The dots come as a short row of 3 and as rows of 10, once at the first page and once in the
 * middle. The three corners of the polygon span exactly the 36 by 20 drawing, with the tip at x =
 * 18. The svg has no viewBox that would scale them, so a new size needs new points as well.
 */
export default function Drawn() {
  return (
    <>
      <Flowers />
      <Compass mode="manual" />
      <Compass mode="magnetometer" />
      <State name="map compass, ruler">
        <MapSample unit="imperial" yardsPerPixel={5} bearing={-28} />
        <MapSample unit="metric" yardsPerPixel={0.6} bearing={0} />
      </State>
      <State name="sections of a camera">
        <Row>
          <HexagonSectionWidget count={6} selectedIndex={2} />
          <HexagonSectionWidget count={3} selectedIndex={0} />
        </Row>
      </State>
      <State name="devices">
        <Row>
          <CameraSeriesIconWidget model={0} />
          <CameraSeriesIconWidget model={410} badge="success" />
          <CameraSeriesIconWidget model={527} badge="error" />
        </Row>
      </State>
      <State name="dots">
        <HorizontalDotsIndicatorWidget currentIndex={1} count={3} />
        <HorizontalDotsIndicatorWidget currentIndex={0} count={10} />
        <HorizontalDotsIndicatorWidget currentIndex={5} count={10} />
      </State>
      <State name="chips on one line">
        <Chips names={['North stand', 'Creek']} />
        <Chips names={['North stand', 'Creek', 'Food plot', 'Old oak', 'Gate']} />
      </State>
      <State name="clip shapes">
        <Row>
          <div style={{ width: 36, height: 36, background: 'var(--success)', clipPath: upperRightTriangleClipPath }} />
          <svg width={36} height={20} fill="var(--panel)" aria-hidden="true">
            <path
              d={createRoundedPolygonSvgPath([
                { x: 0, y: 20 },
                { x: 18, y: 0 },
                { x: 36, y: 20 },
              ])}
            />
          </svg>
        </Row>
      </State>
      <Periods />
    </>
  )
}

function Flowers() {
  // One selection feeds both pickers, so a choice in the first also shows in the second. It is
  // wrapped in a one-element array for activeIndexes, hence a new choice replaces the old one
  // instead of joining it. The heading prints the value that the picker reported, not the label of
  // the zone.
  const [zone, setZone] = useState(1)
  return (
    <>
      <State name={`six zones, looking east: ${zone}`}>
        <Narrow>
          <ChamomileWidget
            labels={['1', '2', '3', '4', '5', '6']}
            activeIndexes={[zone]}
            onZoneSelected={setZone}
            direction={90}
          />
        </Narrow>
      </State>
      <State name="three zones, turning">
        <Narrow>
          <ChamomileWidget
            labels={['1', '2', '3']}
            activeIndexes={[zone]}
            onZoneSelected={setZone}
            enabled={false}
            showProgress
            progress={0.4}
          />
        </Narrow>
      </State>
    </>
  )
}

/**
 * The direction starts at 62 and comes back through onChange, so the widget is controlled from
 * here. Each use has its own state; turning the manual compass leaves the other one alone.
 */
function Compass({ mode }: { readonly mode: 'manual' | 'magnetometer' }) {
  const [direction, setDirection] = useState(62)
  return (
    <State name={`direction, ${mode}`}>
      <CompassWidget direction={direction} mode={mode} onChange={setDirection} icon={TrailCameraIcon} />
    </State>
  )
}

/**
 * The unit and the scale are independent: the unit isn't derived from the scale, nor the scale
 * converted for the unit.
 */
interface MapSampleProps {
  readonly unit: 'imperial' | 'metric'
  /**
   * Handed to the ruler in yards for both units. The metric sample's 0.6 is thus about 0.55 m per
   * pixel.
   */
  readonly yardsPerPixel: number
  /**
   * May be negative; the first sample passes -28.
   */
  readonly bearing: number
}

/**
 * A gradient takes the place of map tiles, so no map has to load. The negative margin makes the
 * box end 49 pixels above the bottom of the compass, and the hidden overflow cuts off what sticks
 * out. Without the hidden overflow the compass would run into whatever follows.
 */
function MapSample({ unit, yardsPerPixel, bearing }: MapSampleProps) {
  return (
    <div style={{ background: 'linear-gradient(#5d6b4a, #8a8f66)', overflow: 'hidden' }}>
      <div style={{ height: 420, paddingTop: 16 }}>
        <RulerWidget unit={unit} yardsPerPixel={yardsPerPixel} />
      </div>
      <div style={{ marginBottom: -49 }}>
        <BottomCompassWidget bearing={bearing} />
      </div>
    </div>
  )
}

/**
 * The names serve as React keys, so a list must not hold the same name twice.
 */
function Chips({ names }: { readonly names: readonly string[] }) {
  return (
    <WrapCounterWidget>
      {names.map(name => (
        <span key={name} style={{ padding: '4px 12px', borderRadius: 100, background: 'var(--panel)' }}>
          {name}
        </span>
      ))}
    </WrapCounterWidget>
  )
}

function Periods() {
  // The initializer function runs on the first render only. A controller made directly in the body
  // would be replaced on every render, and the selector and the pager would lose the page they
  // agree on.
  const [controller] = useState(() => new PagerController())
  // Page 0 is today and higher pages lie further back, so page 3 is labelled "3 days ago". The
  // pager counts pages while the selector takes the last index, hence 401 beside 400; change them
  // together. A tap on the date returns to today. The hue grows by 40 degrees a page, so
  // neighbours differ and the colours repeat after nine pages.
  return (
    <State name="pages that lie back in time, with their selector">
      <CalendarDateSelectorWidget
        controller={controller}
        labelForPage={page => (page === 0 ? 'Today' : `${page} days ago`)}
        maxPage={400}
        onDateTap={() => controller.turnTo(0)}
      />
      <SwipeablePager controller={controller} count={401} next="left">
        {page => <div style={{ height: 120, background: `hsl(${page * 40} 20% 30%)`, padding: 16 }}>{page}</div>}
      </SwipeablePager>
    </State>
  )
}

/**
 * Being a const, this exists only once the module has run down to here. The components above may
 * use it because they render later; a use at the top level above this point would throw.
 */
const Narrow = ({ children }: { readonly children: ReactNode }) => (
  <div style={{ width: 250, marginInline: 'auto' }}>{children}</div>
)

const Row = ({ children }: { readonly children: ReactNode }) => (
  <div style={{ display: 'flex', gap: 16 }}>{children}</div>
)
