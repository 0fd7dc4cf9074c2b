import { distinctUntilChanged, type Subscription } from 'rxjs'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { colors } from '../../theme/colors'
import { getAngleBetween } from '../../utils/wrap_degrees'
import { compassSensor } from '../compass_sensor'
import { createGeoJsonFeature, GeoJsonMapSource } from '../engine/feature_source'
import { createCanvasImageData } from '../engine/map_icon_registry'
import { metersPerPixel } from '../geometry/distances'
import { MapFactory } from '../map_factory'

interface UserLocation extends LocationCoordinates {
  /** Accuracy radius in meters. */
  readonly accuracy?: number | undefined
}

interface Dot extends UserLocation {
  readonly id: string
  readonly heading: number | undefined
}

const blue = '#3d9bff'

const drawUser = ({ id, lon, lat, accuracy = 0, heading }: Dot) =>
  createGeoJsonFeature(
    id,
    { type: 'Point', coordinates: [lon, lat] },
    { reach: accuracy / metersPerPixel(lat, 20), ...(heading !== undefined && { heading }) },
  )

/** Shows the user's location and the direction in which the phone points. */
export class LocationFactory extends MapFactory {
  readonly #source = new GeoJsonMapSource(drawUser)
  #location: UserLocation | undefined
  #heading: number | undefined
  #headingUpdates: Subscription | undefined

  constructor(...base: ConstructorParameters<typeof MapFactory>) {
    super(...base)
    this.view.images.register('location_heading', paintHeading)
    const source = 'location'
    this.view.scene.draw('location', {
      level: 'location',
      sources: { [source]: this.#source },
      layers: [
        {
          id: 'location_accuracy',
          type: 'circle',
          source,
          paint: {
            'circle-color': blue,
            'circle-opacity': 0.18,
            'circle-radius': ['interpolate', ['exponential', 2], ['zoom'], 0, 0, 20, ['get', 'reach']],
          },
        },
        {
          id: 'location_heading',
          type: 'symbol',
          source,
          filter: ['has', 'heading'],
          layout: {
            'icon-image': 'location_heading',
            'icon-rotate': ['get', 'heading'],
            'icon-rotation-alignment': 'map',
            'icon-allow-overlap': true,
            'icon-ignore-placement': true,
          },
        },
        {
          id: 'location_dot',
          type: 'circle',
          source,
          paint: {
            'circle-color': blue,
            'circle-radius': 8,
            'circle-stroke-color': colors.primary,
            'circle-stroke-width': 3,
          },
        },
      ],
    })
  }

  setLocation(location: UserLocation | undefined): void {
    this.#location = location
    if (location) compassSensor.setPlace(location)
    else this.#stopHeadingUpdates()
    this.#headingUpdates ??=
      location &&
      compassSensor.headings.pipe(distinctUntilChanged(isAlmostSameHeading)).subscribe(heading => {
        this.#heading = heading
        this.#show()
      })
    this.#show()
  }

  #show(): void {
    this.#source.show(this.#location ? [{ ...this.#location, id: 'locationIcon', heading: this.#heading }] : [])
  }

  #stopHeadingUpdates(): void {
    this.#headingUpdates?.unsubscribe()
    this.#headingUpdates = undefined
  }

  override dispose(): void {
    this.#stopHeadingUpdates()
  }
}

/** The sensor reports tiny turns all the time. Without this limit, each of them would redraw the map. */
const minTurnDegrees = 4
const isAlmostSameHeading = (a: number, b: number) => getAngleBetween(a, b) < minTurnDegrees

function paintHeading(): ImageData {
  const radius = 36
  return createCanvasImageData(radius * 2, radius * 2, canvas => {
    canvas.translate(radius, radius)
    const light = canvas.createRadialGradient(0, 0, 6, 0, 0, radius)
    light.addColorStop(0, blue)
    light.addColorStop(1, `${blue}00`)
    canvas.fillStyle = light
    canvas.moveTo(0, 0)
    canvas.arc(0, 0, radius, -Math.PI * 0.68, -Math.PI * 0.32)
    canvas.fill()
  })
}
