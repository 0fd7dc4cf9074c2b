import type { FeatureConfigModel } from './map_configuration'
import type { MapTap, MapView } from './map_view'

/**
 * Draws one kind of object on the map, such as markers. Gets complete lists, draws only what has changed, and handles taps
 * on its objects.
 */
export abstract class MapFactory {
  constructor(
    protected readonly view: MapView,
    protected readonly feature: FeatureConfigModel,
  ) {}

  get name(): string | undefined {
    return this.feature.name
  }

  /** Returns whether this factory has handled the tap. If not, the factories below get the tap. */
  onTap(_tap: MapTap): boolean | Promise<boolean> {
    return false
  }

  dispose(): void {}
}
