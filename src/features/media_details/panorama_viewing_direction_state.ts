import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { segmentOffsetForZone, zoneOfSegment } from '../../models/gallery/panorama_parts_and_directions'

/**
 * Remembers to which zone (one of the camera's directions) the user has turned a panorama. If the user swipes to
 * another panorama, that one starts with the same zone.
 */
export class PanoramaViewingDirectionState {
  readonly #zone = new BehaviorSubject<number | undefined>(undefined)

  /**
   * The zone with which the next panorama starts. A zone is one of the directions in which the camera takes photos.
   * Undefined until the user turns a panorama: until then, each panorama starts with the direction in which the
   * camera detected motion.
   */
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
