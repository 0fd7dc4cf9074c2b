import type { FeatureConfigModel } from './map_content_and_services'
import type { MapTap, MapView } from './map_view'

/**
 * Draws one kind of object on the map, such as markers. Gets complete lists, draws only what has changed, and handles
 * taps on its objects.
 */
export abstract class MapFactory {
  constructor(
    protected readonly view: MapView,
    protected readonly feature: FeatureConfigModel,
  ) {}

  get name(): string | undefined {
    return this.feature.name
  }

  /**
   * Handles a tap on the map, if it's meant for one of the objects that this factory draws. Returns whether the tap
   * was handled. If not, the next factory gets the tap.
   */
  onTap(_tap: MapTap): boolean | Promise<boolean> {
    return false
  }

  dispose(): void {}
}
