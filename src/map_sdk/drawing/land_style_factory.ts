import * as z from 'zod/mini'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { createMapStyleLoader, loadMapServiceJson, type MapStyleLoader } from '../engine/base_style'
import { type LandParcel, landParcelListSchema } from '../land_info'
import { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'

/** Base class of map styles that show pieces of land. When the user taps one, a web service returns its details. */
export abstract class LandInfoMapStyleFactory extends MapFactory {
  /** Called with a tapped place. Set only while the page can show its details. */
  onLandTap: ((point: LocationCoordinates) => void) | undefined
  #isChosen = false
  #request = new AbortController()

  get style(): MapStyleLoader {
    return async (...args) => createMapStyleLoader(this.styleUrl)(...args)
  }

  protected get styleUrl(): string {
    return this.#requireUrl(this.feature.url)
  }

  setChosen(isChosen: boolean): void {
    this.#isChosen = isChosen
  }

  /** Whether the map shows this style. False while the style is still loading. */
  protected get isShown(): boolean {
    return this.#isChosen && this.view.base.state.value === 'shown'
  }

  /** Loads the pieces of land at a point. Aborts the previous request. */
  protected async getLands({ lat, lon }: LocationCoordinates): Promise<readonly LandParcel[]> {
    this.#request.abort()
    this.#request = new AbortController()
    const url = `${this.#requireUrl(this.feature.infoUrl)}&lat=${lat}&lon=${lon}`
    return z.parse(landParcelListSchema, await loadMapServiceJson(url, this.view.services, this.#request.signal))
  }

  #requireUrl(url: string | undefined): string {
    if (!url) throw new Error('Query URL is not set')
    return url
  }

  override onTap({ point }: MapTap): boolean {
    if (!this.isShown || !this.onLandTap) return false
    this.onLandTap(point)
    return true
  }

  override dispose(): void {
    this.#request.abort()
  }
}

/** Map style that shows where hunting is allowed, and for whom. */
export class HuntingLandsStyleFactory extends LandInfoMapStyleFactory {
  /** Returns all pieces of land at this point; they may overlap. */
  getInfo(point: LocationCoordinates): Promise<readonly LandParcel[]> {
    return this.getLands(point)
  }
}

/** Map style that shows forests, parks and other public land. */
export class PublicLandsStyleFactory extends LandInfoMapStyleFactory {
  async getInfo(point: LocationCoordinates): Promise<LandParcel | undefined> {
    return (await this.getLands(point))[0]
  }
}
