import { BehaviorSubject, distinctUntilChanged, map, type Observable, of, Subject, switchMap, timer } from 'rxjs'
import { getPlaceCoordinates, type PlaceSuggestion, suggestPlaces } from '../../cloud/api_calls/place_search'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { DisposableResources } from '../../kernel/disposables'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { generateUuid } from '../../utils/generate_uuid'
import { type CoordinatesParseResult, looksLikeCoordinates, parseCoordinates } from './parse_coordinates'

/** State of the search, which determines what is shown under the search field. */
export type PlaceSearchState =
  | { readonly kind: 'nothing' }
  | { readonly kind: 'places'; readonly text: string; readonly places: ServerData<readonly PlaceSuggestion[]> }
  | { readonly kind: 'coordinates'; readonly typed: CoordinatesParseResult }

const typingPauseMs = 300
const nothing: PlaceSearchState = { kind: 'nothing' }

/** Finds places while the user types: by name, with the map service, or by coordinates, without a request. */
export class PlaceSearchBloc {
  readonly #text = new BehaviorSubject('')
  readonly text: ObservableValue<string> = this.#text
  readonly #state = new BehaviorSubject<PlaceSearchState>(nothing)
  readonly state: ObservableValue<PlaceSearchState> = this.#state
  readonly #chosenPoints = new Subject<LocationCoordinates>()
  readonly chosenPoints: Observable<LocationCoordinates> = this.#chosenPoints
  readonly #queries = new Subject<string>()
  readonly #disposables = new DisposableResources()
  readonly #session = generateUuid()
  #placeRequest = new AbortController()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    /** Places near this point are listed first. */
    private readonly getCenter: () => LocationCoordinates,
  ) {
    const states = this.#queries.pipe(
      map(text => text.trim()),
      distinctUntilChanged(),
      switchMap(text => (text === '' ? of(nothing) : timer(typingPauseMs).pipe(map(() => this.#search(text))))),
    )
    this.#disposables.add(states.subscribe(state => this.#state.next(state)))
    this.#disposables.add(() => this.#placeRequest.abort())
  }

  type(text: string): void {
    this.#placeRequest.abort()
    this.#text.next(text)
    this.#queries.next(text)
  }

  readonly #search = (text: string): PlaceSearchState => {
    if (looksLikeCoordinates(text)) return { kind: 'coordinates', typed: parseCoordinates(text) }
    if (text.length < 2) return nothing
    const places = new ServerData<readonly PlaceSuggestion[]>(
      signal => this.cloud.send(suggestPlaces(text, this.#session, this.getCenter()), { signal }),
      { freshForMs: Number.POSITIVE_INFINITY, endsWhenHidden: true },
    )
    return { kind: 'places', text, places }
  }

  /**
   * Loads the coordinates of a suggested place and moves the map there. If they can't be loaded, rejects and keeps the
   * list of suggestions open.
   */
  async choosePlace({ id, name }: PlaceSuggestion): Promise<void> {
    this.#placeRequest.abort()
    this.#placeRequest = new AbortController()
    const { signal } = this.#placeRequest
    try {
      const point = await this.cloud.send(getPlaceCoordinates(id, this.#session), { signal })
      if (!signal.aborted) this.#finish(point, name)
    } catch (error) {
      // Ignores the error if the user has typed something else or left the page meanwhile.
      if (!signal.aborted) throw error
    }
  }

  chooseCoordinates(point: LocationCoordinates): void {
    this.#finish(point, this.#text.value)
  }

  /** Shows the chosen place in the field without searching for it. */
  #finish(point: LocationCoordinates, text: string): void {
    this.#queries.next('')
    this.#text.next(text)
    this.#chosenPoints.next(point)
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}
