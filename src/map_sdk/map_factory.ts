import type { FeatureConfigModel } from './map_configuration'
import type { MapTap, MapView } from './map_view'

/**
 * Makes one kind of thing appear on the map. It is told all that there is, draws the difference, and answers taps on
 * what it has drawn.
 */
export abstract class MapFactory {
  constructor(
    protected readonly view: MapView,
    protected readonly feature: FeatureConfigModel,
  ) {}

  get name(): string | undefined {
    return this.feature.name
  }

  /** Whether the tap was meant for this one. Otherwise what lies below is asked. */
  onTap(_tap: MapTap): boolean | Promise<boolean> {
    return false
  }

  dispose(): void {}
}
