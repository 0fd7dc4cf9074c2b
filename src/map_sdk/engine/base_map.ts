import type { Map as MapLibre, StyleSpecification } from 'maplibre-gl'
import {
  BehaviorSubject,
  distinctUntilChanged,
  exhaustMap,
  filter,
  firstValueFrom,
  fromEvent,
  interval,
  map as mapTo,
  type Observable,
  race,
  type Subscription,
  takeWhile,
  timer,
} from 'rxjs'
import { reportFault } from '../../kernel/faults'
import type { Value } from '../../kernel/state'
import { worldStyle } from '../world/world_style'
import type { LoadStyle } from './base_style'
import { pauseBefore } from './map_request'
import type { LandAnswer } from './map_requests'
import type { MapServices } from './map_services'
import type { Scene } from './scene'

/**
 * `loading`: the wanted map is on its way. When it can't be reached, `simple` is the world on board in its place, and
 * `failed` the former map; both until it comes after all.
 */
export type BaseMapState = 'loading' | 'shown' | 'simple' | 'failed'

/** An empty map is looked at for no longer than this. */
const emptyMs = 700
const patienceMs = 10_000
const lookMs = 1000

/**
 * The map under everything else. The latest wish counts, and is asked for until it comes. Meanwhile the former map
 * stays, or at first the world on board.
 */
export class BaseMap {
  readonly #state = new BehaviorSubject<BaseMapState>('loading')
  readonly state: Value<BaseMapState> = this.#state
  readonly #ground = new BehaviorSubject<'nothing' | 'world' | 'wanted'>('nothing')
  /** What lies there now: `world` is the one on board, until the wanted one comes. */
  readonly ground: Value<'nothing' | 'world' | 'wanted'> = this.#ground
  readonly #hasHoles = new BehaviorSubject(false)
  /** Pieces of what is in sight can't be reached. The world on board shows through. */
  readonly hasHoles: Value<boolean> = this.#hasHoles
  /** Once there is a map to draw on. */
  readonly ready: Promise<unknown>
  #sources: readonly string[] = []
  readonly #hearing: Subscription
  #wish: AbortController | undefined

  constructor(
    private readonly map: MapLibre,
    private readonly scene: Scene,
    private readonly services: MapServices,
    answers: Observable<LandAnswer>,
  ) {
    this.ready = firstValueFrom(fromEvent(map, 'style.load'))
    // What is late may also lie over the land, or be out of sight by now.
    const lacksLand = () => this.#sources.some(id => map.getSource(id) !== undefined && !map.isSourceLoaded(id))
    this.#hearing = answers
      .pipe(
        filter(({ outcome }) => outcome === 'late'),
        exhaustMap(() => interval(lookMs).pipe(mapTo(lacksLand), takeWhile(Boolean, true))),
        distinctUntilChanged(),
      )
      .subscribe(this.#hasHoles)
  }

  get hasWish(): boolean {
    return this.#wish !== undefined
  }

  /** Ends when the map is there, when it's clear that it will take a while, and when another one is wanted. */
  async show(load: LoadStyle): Promise<void> {
    this.#wish?.abort()
    this.#wish = new AbortController()
    const { signal } = this.#wish
    this.#state.next('loading')
    const arrival = this.#bring(load, signal)
    if (this.#ground.value === 'nothing') {
      await Promise.race([arrival, pause(emptyMs, signal)])
      if (this.#ground.value === 'nothing' && !signal.aborted) await this.#put(worldStyle, 'world')
    }
    const isSettled = firstValueFrom(this.#state.pipe(filter(state => state !== 'loading')))
    await Promise.race([isSettled, pause(patienceMs, signal)])
    if (!signal.aborted && this.#state.value === 'loading') this.#giveUp()
  }

  async #bring(load: LoadStyle, signal: AbortSignal): Promise<void> {
    for (let tries = 0; !signal.aborted; tries += 1) {
      try {
        const style = await load(this.services, signal)
        if (signal.aborted) return
        await this.#put(style, 'wanted')
        if (!signal.aborted) this.#state.next('shown')
        return
      } catch (error) {
        if (signal.aborted) return
        if (tries === 0) reportFault('map style', error)
        // Who has a map may hear at once that the other one didn't come, and who has no signal that none will.
        if (this.#ground.value === 'wanted' || !navigator.onLine) this.#giveUp()
      }
      await pauseBefore(tries, signal).catch(() => {})
    }
  }

  #giveUp(): void {
    this.#state.next(this.#ground.value === 'wanted' ? 'failed' : 'simple')
  }

  async #put(style: StyleSpecification, ground: 'world' | 'wanted'): Promise<void> {
    const isFirst = this.#ground.value === 'nothing'
    this.#ground.next(ground)
    this.#sources = Object.keys(style.sources)
    this.map.setStyle(this.scene.compose(style))
    if (isFirst) await this.ready
  }

  dispose(): void {
    this.#hearing.unsubscribe()
    this.#wish?.abort()
  }
}

function pause(ms: number, signal: AbortSignal): Promise<unknown> {
  return firstValueFrom(race(timer(ms), fromEvent(signal, 'abort')))
}
