import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { segmentOffsetForZone, zoneOfSegment } from '../../models/gallery/panorama'

/**
 * Remembers the zone that the user has turned to in a panorama. When the user swipes to another panorama, it starts
 * with the same zone.
 */
export class CurrentPanoramaZoneState {
  readonly #zone = new BehaviorSubject<number | undefined>(undefined)

  /** Undefined until the user turns a panorama. Until then, each one starts with the zone that triggered the camera. */
  get zone(): ObservableValue<number | undefined> {
    return this.#zone
  }

  partOf(item: GalleryItemModel): number {
    return segmentOffsetForZone(item, this.#zone.value)
  }

  zoneOf(item: GalleryItemModel): number {
    return zoneOfSegment(item, Math.round(this.partOf(item)))
  }

  look(item: GalleryItemModel, part: number): void {
    const zone = zoneOfSegment(item, Math.round(part))
    if (zone !== this.#zone.value) this.#zone.next(zone)
  }
}
