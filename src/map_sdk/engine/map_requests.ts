import { AJAXError, addProtocol, type RequestParameters, type ResourceType, removeProtocol } from 'maplibre-gl'
import { type Observable, Subject } from 'rxjs'
import { noteOddity } from '../../kernel/faults'
import { MapServiceError, pauseBefore, request } from './map_request'
import { type MapServices, resolveAddress } from './map_services'

const notFound = 404

let opened = 0

/**
 * `late`: it's asked for again. A first try may fail without anybody having to know, unless that took its time. `missing`:
 * the service has nothing there.
 */
export interface LandAnswer {
  readonly url: string
  readonly outcome: 'came' | 'late' | 'refused' | 'missing'
}

const shortMs = 3000

/** So long the engine's workers may still ask for land of a map that has closed. Nobody else knows its schemes. */
const afterlifeMs = 10_000

/**
 * All that the engine of one map asks for. It would never ask again for land that it didn't get, so here each piece is
 * asked for until it comes, or until it's out of sight. Letters and signs get one try: the land waits for them, and the
 * engine can do without.
 */
export class MapRequests {
  readonly #closed = new AbortController()
  /** Only what comes from elsewhere: the world on board has a scheme of its own. */
  readonly #patient = `land${opened++}`
  readonly #brief = `${this.#patient}signs`
  /** Hosts that didn't answer lately, and what they refuse. One note for each trouble is enough. */
  readonly #troubled = new Set<string>()
  readonly #answers = new Subject<LandAnswer>()
  /** How it goes with the pieces of land. */
  readonly answers: Observable<LandAnswer> = this.#answers

  constructor(private readonly services: MapServices) {
    addProtocol(this.#patient, (parameters, { signal }) => this.#getSurely(this.#open(parameters), signal))
    addProtocol(this.#brief, (parameters, { signal }) => this.#get(this.#open(parameters), signal))
  }

  /** Leads a request of the engine through here. */
  readonly transform = (address: string, type: ResourceType): RequestParameters => {
    const url = resolveAddress(address, this.services)
    if (!/^https?:/.test(url)) return { url }
    return { url: `${type === 'Tile' || type === 'Source' ? this.#patient : this.#brief}://${url}` }
  }

  #open(parameters: RequestParameters): RequestParameters {
    return { ...parameters, url: parameters.url.slice(parameters.url.indexOf('://') + 3) }
  }

  async #getSurely(parameters: RequestParameters, signal: AbortSignal) {
    const { url } = parameters
    const { host } = new URL(url)
    const begunAt = Date.now()
    for (let tries = 0; ; tries += 1) {
      try {
        const answer = await this.#get(parameters, signal)
        // Without a signal, what was seen before comes all the same.
        if (navigator.onLine) this.#troubled.delete(host)
        this.#answers.next({ url, outcome: 'came' })
        return answer
      } catch (error) {
        const isFinal = error instanceof MapServiceError && error.isFinal
        const isUnwanted = signal.aborted || this.#closed.signal.aborted
        if (isFinal) this.#answers.next({ url, outcome: error.status === notFound ? 'missing' : 'refused' })
        const isLate = tries > 0 || Date.now() - begunAt > shortMs
        if (isLate && !isFinal && !isUnwanted) this.#answers.next({ url, outcome: 'late' })
        if (isFinal && parameters.type !== 'json') throw this.#missing(host, error)
        if (isFinal || isUnwanted) throw error
        this.#note(host, error)
      }
      await pauseBefore(tries, AbortSignal.any([signal, this.#closed.signal]))
    }
  }

  /**
   * The engine reports each piece that is refused, and a key that has run out means hundreds. One that doesn't exist it
   * takes calmly.
   */
  #missing(host: string, { status, message }: MapServiceError): AJAXError {
    // What is refused stays so, whatever else the host gives.
    if (status !== notFound) this.#note(`${host} ${status}`, message)
    return new AJAXError(notFound, message, '', new Blob())
  }

  #note(trouble: string, what: unknown): void {
    if (!this.#troubled.has(trouble)) noteOddity(String(what))
    this.#troubled.add(trouble)
  }

  async #get({ url, headers, type }: RequestParameters, signal: AbortSignal) {
    const answer = await request(url, AbortSignal.any([signal, this.#closed.signal]), headers)
    const data = type === 'json' ? await answer.json() : await answer.arrayBuffer()
    return { data, cacheControl: answer.headers.get('Cache-Control'), expires: answer.headers.get('Expires') }
  }

  dispose(): void {
    this.#closed.abort()
    setTimeout(() => {
      removeProtocol(this.#patient)
      removeProtocol(this.#brief)
    }, afterlifeMs)
  }
}
