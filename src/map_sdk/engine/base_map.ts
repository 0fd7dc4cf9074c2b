import type { Map as MapLibre, StyleSpecification } from 'maplibre-gl'
import { BehaviorSubject, firstValueFrom, fromEvent, race, timer } from 'rxjs'
import { reportFault } from '../../kernel/faults'
import type { Value } from '../../kernel/state'
import { worldStyle } from '../world/world_style'
import type { LoadStyle } from './base_style'
import type { MapServices } from './map_services'
import type { Scene } from './scene'

/** `simple`: the world on board stands in until the wanted map can be reached. `failed`: the former one stayed. */
export type BaseMapState = 'loading' | 'shown' | 'simple' | 'failed'

const patienceMs = 10_000
const retryMs = 30_000

/**
 * The map under everything else. The latest wish counts. One that can't be loaded leaves what is shown until it can; when
 * nothing is shown yet, the world on board stands in for it.
 */
export class BaseMap {
  readonly #state = new BehaviorSubject<BaseMapState>('loading')
  readonly state: Value<BaseMapState> = this.#state
  #wish = new AbortController()

  constructor(
    private readonly map: MapLibre,
    private readonly scene: Scene,
    private readonly services: MapServices,
  ) {}

  /** Ends when there is a map to draw on. */
  async show(load: LoadStyle): Promise<void> {
    this.#wish.abort()
    this.#wish = new AbortController()
    const { signal } = this.#wish
    const isFirst = this.#state.value === 'loading'
    // What went wrong before is over.
    if (this.#state.value === 'failed') this.#state.next('shown')
    const loading = load(this.services, signal)
    try {
      const loaded = await (isFirst ? Promise.race([loading, pause(patienceMs, signal)]) : loading)
      if (signal.aborted) return
      if (loaded) return await this.#put(loaded, 'shown')
    } catch (error) {
      if (signal.aborted) return
      reportFault('map style', error)
      if (!isFirst) {
        this.#state.next('failed')
        return void this.#keepTrying(load, loading, signal)
      }
    }
    await this.#put(worldStyle, 'simple')
    void this.#keepTrying(load, loading, signal)
  }

  async #keepTrying(load: LoadStyle, first: Promise<StyleSpecification>, signal: AbortSignal): Promise<void> {
    let loading = first
    while (!signal.aborted) {
      try {
        const loaded = await loading
        if (!signal.aborted) await this.#put(loaded, 'shown')
        return
      } catch {
        await Promise.race([pause(retryMs, signal), firstValueFrom(fromEvent(window, 'online'))])
        if (signal.aborted) return
        loading = load(this.services, signal)
      }
    }
  }

  async #put(style: StyleSpecification, state: BaseMapState): Promise<void> {
    const isFirst = this.#state.value === 'loading'
    const ready = isFirst && firstValueFrom(fromEvent(this.map, 'style.load'))
    this.map.setStyle(this.scene.compose(style))
    await ready
    this.#state.next(state)
  }

  dispose(): void {
    this.#wish.abort()
  }
}

function pause(ms: number, signal: AbortSignal): Promise<undefined> {
  return firstValueFrom(race(timer(ms), fromEvent(signal, 'abort'))).then(() => undefined)
}
