/*
 * Loads rainfall from the cloud and keeps the results by query, with one hour as the limit for
 * fresh data.
 */
import { getRainStation, type RainQuery, type RainStationResponseModel } from '../../../../cloud/api_calls/rain_station'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { provideWhileSignedIn } from '../../../../kernel/scope'
import { ServerDataByKey } from '../../../../kernel/server_data_by_key'

const freshForMs = 3_600_000

/** Loads the rainfall for the user's rain stations. */
export class RainfallUseCase {
  static readonly provided = provideWhileSignedIn(get => new RainfallUseCase(get(CloudProvider)))

  /**
   * Queries with equal coordinates, start and end share a key. The request callback reads
   * `this.cloud` only when it is called, after the constructor has set it.
   */
  readonly rainfall = new ServerDataByKey<RainQuery, RainStationResponseModel>(
    (query, signal) => this.cloud.send(getRainStation(query), { signal }),
    ({ point: { lat, lon }, start, end }) => `${lat},${lon} ${start}/${end}`,
    { freshForMs },
  )

  constructor(private readonly cloud: Pick<CloudProvider, 'send'>) {}

  dispose(): void {
    this.rainfall.dispose()
  }
}
