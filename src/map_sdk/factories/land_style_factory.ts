import * as z from 'zod/mini'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { getJson, type LoadStyle, styleAt } from '../engine/base_style'
import { type LandModel, LandModels } from '../land_info'
import { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'

/** A base map that tells whose land it is, and a service that knows more of every place. */
export abstract class LandStyleFactory extends MapFactory {
  /** Set while the page shows what is known of a tapped place. */
  onLandTap: ((point: LocationCoordinates) => void) | undefined
  #isChosen = false
  #asking = new AbortController()

  get style(): LoadStyle {
    return async (...where) => styleAt(this.styleUrl)(...where)
  }

  protected get styleUrl(): string {
    return this.#need(this.feature.url)
  }

  setChosen(isChosen: boolean): void {
    this.#isChosen = isChosen
  }

  /** One that was chosen may still be on its way. */
  protected get isShown(): boolean {
    return this.#isChosen && this.view.base.state.value === 'shown'
  }

  /** What lies at a place. A new question ends the one before. */
  protected async getLands({ lat, lon }: LocationCoordinates): Promise<readonly LandModel[]> {
    this.#asking.abort()
    this.#asking = new AbortController()
    const url = `${this.#need(this.feature.infoUrl)}&lat=${lat}&lon=${lon}`
    return z.parse(LandModels, await getJson(url, this.view.services, this.#asking.signal))
  }

  #need(url: string | undefined): string {
    if (!url) throw new Error('Query URL is not set')
    return url
  }

  override onTap({ point }: MapTap): boolean {
    if (!this.isShown || !this.onLandTap) return false
    this.onLandTap(point)
    return true
  }

  override dispose(): void {
    this.#asking.abort()
  }
}

/** Where hunting is allowed, and for whom. */
export class HuntingLandsStyleFactory extends LandStyleFactory {
  /** All that lie over each other there. */
  getInfo(point: LocationCoordinates): Promise<readonly LandModel[]> {
    return this.getLands(point)
  }
}

/** Forests, parks and other land of the public. */
export class PublicLandsStyleFactory extends LandStyleFactory {
  async getInfo(point: LocationCoordinates): Promise<LandModel | undefined> {
    return (await this.getLands(point))[0]
  }
}
