import { filter, take } from 'rxjs'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import type { FlagDuzuvUseCase } from '../../diagnostics/flag_duzuv_use_case'
import type { CamerasBloc } from '../../features/cameras/cameras_bloc'
import type { TokenStorageUseCase } from '../../features/sign_in/token_storage_use_case'
import { Disposables } from '../../kernel/disposables'

interface HomeCollaborators {
  readonly cloud: CloudProvider
  readonly flags: FlagDuzuvUseCase
  readonly analytics: AnalyticsUseCase
  readonly tokens: TokenStorageUseCase
  readonly cameras: CamerasBloc
}

/** What happens once each time the signed-in app opens. */
export class HomeBloc {
  readonly #opened = new Disposables()

  constructor({ cloud, flags, analytics, tokens, cameras }: HomeCollaborators) {
    const startedAt = performance.now()
    // Those of the start were for whoever held the phone then.
    void flags.startWithinLimit()
    analytics.track('Homepage')

    const firstList = cameras.container.pipe(
      filter(({ status, data }) => status === 'ready' && data.cameras.length > 0),
      take(1),
    )
    const greet = async (count: number) => {
      const seconds = Math.floor((performance.now() - startedAt) / 1000)
      const userId = await tokens.read('userId')
      AppLogger.i(
        `UserId:  ${userId ?? null} | Number of devices linked to user: ${count} | Load Time: ${seconds} second(s)`,
      )
      if (!cloud.isDemoMode) analytics.trackForPush('home_event', userId)
    }
    this.#opened.add(firstList.subscribe(({ data }) => void greet(data?.cameras.length ?? 0)))
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
