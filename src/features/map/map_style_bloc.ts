import { BehaviorSubject, distinctUntilChanged, map } from 'rxjs'
import * as z from 'zod/mini'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import {
  isMonthlySatelliteMapAvailable,
  latestSatelliteMonth,
  type MapStyle,
  type MapWeatherType,
  mapStyles,
  removeMapLayersRequiringPlan,
  type SelectedMapLayers,
  updateContourLinesInMapLayers,
  updateStyleInMapLayers,
  updateWeatherOverlaysInMapLayers,
} from './map_layers'

const mapStyle = defineUserPreference('mapStyle', z.enum(mapStyles), 'satellite')

/** Manages the map style and overlays. Only the style is restored at the next start of the app. */
export class MapStyleBloc {
  static readonly provided = provideWhileSignedIn(
    get => new MapStyleBloc(get(PreferenceStore), get(LocalCamerasUseCase), get(Gatekeeper)),
  )

  readonly #layers: BehaviorSubject<SelectedMapLayers>
  readonly layers: ObservableValue<SelectedMapLayers>
  readonly #hasPlan = new BehaviorSubject<boolean>(false)
  /** Whether the user has a plan. Land information, contour lines and weather are only available with a plan. */
  readonly hasPlan: ObservableValue<boolean> = this.#hasPlan
  readonly #disposables = new DisposableResources()

  /** Pass `ownStyle` for a page that has its own map style. The user's choice there isn't stored. */
  constructor(
    private readonly preferences: Pick<PreferenceStore, 'of' | 'set'>,
    { cameras }: Pick<LocalCamerasUseCase, 'cameras'>,
    gatekeeper: Pick<Gatekeeper, 'isOn' | 'isRegionFeatureOn' | 'flags'>,
    private readonly ownStyle?: MapStyle,
  ) {
    const style = ownStyle ?? preferences.of(mapStyle).value
    this.#layers = new BehaviorSubject<SelectedMapLayers>({
      style,
      month: latestSatelliteMonth(),
      hasContours: false,
      weather: [],
    })
    this.layers = this.#layers
    const plans = cameras.records.pipe(map(hasPlan), distinctUntilChanged()).subscribe(hasPlan => {
      this.#hasPlan.next(hasPlan === true)
      // Without a plan, the user can't use some of the map layers, so these are removed. If `hasPlan` is undefined,
      // some plans aren't loaded yet, so all layers stay.
      if (hasPlan === false) this.#update(removeMapLayersRequiringPlan(this.#layers.value))
    })
    this.#disposables.add(plans)
    const flags = gatekeeper.flags.subscribe(() => {
      const { value } = this.#layers
      // If the feature flag for monthly satellite images is off, the map shows the usual satellite images. The user's
      // choice stays stored, since the flag may be on at the next start.
      if (value.style === 'monthlySatellite' && !isMonthlySatelliteMapAvailable(gatekeeper))
        this.#layers.next(updateStyleInMapLayers(value, 'satellite'))
    })
    this.#disposables.add(flags)
  }

  selectStyle(style: MapStyle): void {
    this.#update(updateStyleInMapLayers(this.#layers.value, style))
  }

  selectMonth(month: Temporal.PlainYearMonth): void {
    this.#update({ ...this.#layers.value, month })
  }

  setContours(hasContours: boolean): void {
    this.#update(updateContourLinesInMapLayers(this.#layers.value, hasContours))
  }

  setWeather(type: MapWeatherType, isOn: boolean): void {
    this.#update(updateWeatherOverlaysInMapLayers(this.#layers.value, type, isOn))
  }

  setWeatherTime(weatherTime: number | undefined): void {
    this.#update({ ...this.#layers.value, weatherTime })
  }

  #update(layers: SelectedMapLayers): void {
    if (!this.ownStyle && layers.style !== this.preferences.of(mapStyle).value)
      this.preferences.set(mapStyle, layers.style)
    this.#layers.next(layers)
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}

function hasPlan(cameras: readonly AppCameraModel[] | undefined): boolean | undefined {
  const own = cameras?.filter(({ isForeign }) => !isForeign)
  if (own?.some(({ hasSubscription }) => hasSubscription)) return true
  return own?.every(({ isPlanKnown }) => isPlanKnown) ? false : undefined
}
