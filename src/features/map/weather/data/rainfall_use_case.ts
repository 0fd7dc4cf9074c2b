import { getRainStation, type RainQuery, type RainStationResponseModel } from '../../../../cloud/api_calls/rain_station'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { PaginatedDataLoader } from '../../../../kernel/paginated_data_loader'
import { provideWhileSignedIn } from '../../../../kernel/scope'
import type { Loadable, ObservableValue } from '../../../../kernel/state'

const hourMs = 3_600_000

/**
 * Adds the key under which `results` will contain the query's result. The key changes every hour, so that the
 * rainfall is loaded again.
 */
export const addCacheKeyToRainQuery = ({ point: { lat, lon }, start, end }: RainQuery) => ({
  key: `${lat},${lon} ${start}/${end} ${Math.floor(Date.now() / hourMs)}`,
  point: { lat, lon },
  start,
  end,
})
type KeyedQuery = ReturnType<typeof addCacheKeyToRainQuery>

/** Loads the rainfall for the user's rain stations. */
export class RainfallUseCase {
  static readonly provided = provideWhileSignedIn(get => new RainfallUseCase(get(CloudProvider)))
  readonly #loader: PaginatedDataLoader<KeyedQuery, RainStationResponseModel>

  constructor(cloud: Pick<CloudProvider, 'send'>) {
    this.#loader = new PaginatedDataLoader((query, signal) => cloud.send(getRainStation(query), { signal }))
  }

  /** Results by the keys of their queries. */
  get results(): ObservableValue<ReadonlyMap<string, Loadable<RainStationResponseModel>>> {
    return this.#loader.pages
  }

  load(query: KeyedQuery): Promise<RainStationResponseModel | undefined> {
    return this.#loader.load(query)
  }

  dispose(): void {
    this.#loader.dispose()
  }
}
