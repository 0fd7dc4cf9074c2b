import { CloudProvider } from '../../../../cloud/cloud_provider'
import {
  getRainStation,
  type RainQuery,
  type RainStationResponseModel,
} from '../../../../cloud/operations/rain_station'
import { PageLoader } from '../../../../kernel/page_loader'
import { homeScoped } from '../../../../kernel/scope'
import type { Loadable, ReadonlyValue } from '../../../../kernel/state'

const hourMs = 3_600_000

/** A query with its key in `results`. The key changes every hour, so that the rainfall is loaded again. */
export const keyedRainQuery = ({ point: { lat, lon }, start, end }: RainQuery) => ({
  key: `${lat},${lon} ${start}/${end} ${Math.floor(Date.now() / hourMs)}`,
  point: { lat, lon },
  start,
  end,
})
type KeyedQuery = ReturnType<typeof keyedRainQuery>

/** Loads the rainfall for the user's rain stations. */
export class RainStationUseCase {
  static readonly provided = homeScoped(get => new RainStationUseCase(get(CloudProvider)))
  readonly #loader: PageLoader<KeyedQuery, RainStationResponseModel>

  constructor(cloud: Pick<CloudProvider, 'send'>) {
    this.#loader = new PageLoader((query, signal) => cloud.send(getRainStation(query), { signal }))
  }

  /** Results by the keys of their queries. */
  get results(): ReadonlyValue<ReadonlyMap<string, Loadable<RainStationResponseModel>>> {
    return this.#loader.pages
  }

  load(query: KeyedQuery): Promise<RainStationResponseModel | undefined> {
    return this.#loader.load(query)
  }

  dispose(): void {
    this.#loader.dispose()
  }
}
