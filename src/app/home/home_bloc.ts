import { filter, take } from 'rxjs'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { FlagDuzuvUseCase } from '../../diagnostics/feature_flags/flag_duzuv_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { TokenStorageUseCase } from '../../domain/session/token_storage_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'

const dependenciesOf = (get: DependencyGetter) => ({
  flags: get(FlagDuzuvUseCase),
  analytics: get(AnalyticsUseCase),
  tokens: get(TokenStorageUseCase),
  cameras: get(CamerasBloc),
  groups: get(CamerasGroupUseCase),
})

/** Tasks that run once each time the home opens for a signed-in user. */
export class HomeBloc {
  static readonly provided = provideWhileSignedIn(get => new HomeBloc(dependenciesOf(get)))

  readonly #disposables = new DisposableResources()

  constructor({ flags, analytics, tokens, cameras, groups }: ReturnType<typeof dependenciesOf>) {
    const startedAt = performance.now()
    // The current feature flags may be outdated, or belong to another user.
    void flags.startWithinLimit()
    analytics.track('Homepage')
    // Load the devices and groups now, since most pages of the home need them.
    void cameras.request.load()
    void groups.request.load()

    const firstList = cameras.container.pipe(
      filter(({ status, data }) => status === 'ready' && data.cameras.length > 0),
      take(1),
    )
    const logLoadTime = async (count: number) => {
      const seconds = Math.floor((performance.now() - startedAt) / 1000)
      const userId = await tokens.read('userId')
      AppLogger.i(
        `UserId:  ${userId ?? null} | Number of devices linked to user: ${count} | Load Time: ${seconds} second(s)`,
      )
    }
    this.#disposables.add(firstList.subscribe(({ data }) => void logLoadTime(data?.cameras.length ?? 0)))
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}
