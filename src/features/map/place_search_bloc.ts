import {
  BehaviorSubject,
  catchError,
  distinctUntilChanged,
  from,
  map,
  merge,
  Observable,
  of,
  Subject,
  switchMap,
  timer,
} from 'rxjs'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { type PlaceSuggestion, retrievePlace, suggestPlaces } from '../../cloud/operations/place_search'
import { Disposables } from '../../kernel/disposables'
import type { Value } from '../../kernel/state'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { newId } from '../../utils/new_id'
import { readCoordinates, seemsCoordinates, type TypedCoordinates } from './typed_coordinates'

/** What stands under the field. */
export type PlaceSearchState =
  | { readonly kind: 'nothing' }
  | { readonly kind: 'loading' }
  | { readonly kind: 'failed' }
  | { readonly kind: 'places'; readonly text: string; readonly places: readonly PlaceSuggestion[] }
  | { readonly kind: 'coordinates'; readonly typed: TypedCoordinates }

const quietMs = 300
const nothing: PlaceSearchState = { kind: 'nothing' }

/** Finds places by what the user types: names, which the maps service knows, or coordinates, which nobody has to be asked for. */
export class PlaceSearchBloc {
  readonly #text = new BehaviorSubject('')
  readonly text: Value<string> = this.#text
  readonly #state = new BehaviorSubject<PlaceSearchState>(nothing)
  readonly state: Value<PlaceSearchState> = this.#state
  readonly #found = new Subject<LocationCoordinates>()
  /** Where the user wants to go. */
  readonly found: Observable<LocationCoordinates> = this.#found
  readonly #wanted = new Subject<string>()
  readonly #opened = new Disposables()
  readonly #session = newId()
  #retrieving = new AbortController()

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    /** Places around here come first. */
    private readonly near: () => LocationCoordinates,
  ) {
    // The former question ends as soon as there is another text, not only with the next question.
    const questions = this.#wanted.pipe(
      map(text => text.trim()),
      distinctUntilChanged(),
      switchMap(text => (text === '' ? of(nothing) : timer(quietMs).pipe(switchMap(() => this.#ask(text))))),
    )
    this.#opened.add(questions.subscribe(state => this.#state.next(state)))
    this.#opened.add(() => this.#retrieving.abort())
  }

  type(text: string): void {
    this.#retrieving.abort()
    this.#text.next(text)
    this.#wanted.next(text)
  }

  retry(): void {
    this.#wanted.next('')
    this.#wanted.next(this.#text.value)
  }

  readonly #ask = (text: string): Observable<PlaceSearchState> => {
    if (seemsCoordinates(text)) return of({ kind: 'coordinates', typed: readCoordinates(text) })
    if (text.length < 2) return of(nothing)
    const answer = new Observable<PlaceSearchState>(subscriber => {
      const asking = new AbortController()
      const places = this.cloud.send(suggestPlaces(text, this.#session, this.near()), { signal: asking.signal })
      const reading = from(places)
        .pipe(map(places => ({ kind: 'places', text, places }) as const))
        .subscribe(subscriber)
      return () => {
        reading.unsubscribe()
        asking.abort()
      }
    })
    return merge(of<PlaceSearchState>({ kind: 'loading' }), answer).pipe(
      catchError(() => of({ kind: 'failed' } as const)),
    )
  }

  /** Fails when the place can't be found again; the list stays, for another try. */
  async choosePlace({ id, name }: PlaceSuggestion): Promise<void> {
    this.#retrieving.abort()
    this.#retrieving = new AbortController()
    const { signal } = this.#retrieving
    try {
      const point = await this.cloud.send(retrievePlace(id, this.#session), { signal })
      if (!signal.aborted) this.#go(point, name)
    } catch (error) {
      // The user has typed something else, or left the page.
      if (!signal.aborted) throw error
    }
  }

  chooseCoordinates(point: LocationCoordinates): void {
    this.#go(point, this.#text.value)
  }

  /** What was chosen fills the field and isn't searched for. */
  #go(point: LocationCoordinates, text: string): void {
    this.#wanted.next('')
    this.#text.next(text)
    this.#found.next(point)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
