import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { segmentOffsetForZone, zoneOfSegment } from '../../models/gallery/panorama'

/** Where the user has turned to in a panorama: who goes through a series of them keeps looking that way. */
export class ZoneInView {
  readonly #zone = new BehaviorSubject<number | undefined>(undefined)

  /** Undefined until they have turned one: then each shows first what set it off. */
  get zone(): Value<number | undefined> {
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
