import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { FlagDuzuvUseCase } from '../../diagnostics/flag_duzuv_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { CamerasBloc } from '../../features/cameras/cameras_bloc'
import { bindCameras } from '../../features/cameras/cameras_module'
import { bindGallery } from '../../features/gallery/gallery_module'
import { TokenStorageUseCase } from '../../features/sign_in/token_storage_use_case'
import type { Scope } from '../../kernel/scope'
import { MediaTokenExpiryScheduler } from '../../media/media_token_expiry_scheduler'
import { MediaTokenUseCase } from '../../media/media_token_use_case'
import { LifeCycle } from '../../platform/life_cycle'
import { HomeBloc } from './home_bloc'

/** Everything that lives while the user is signed in, or looks at the demo. */
export function bindHome(scope: Scope): void {
  bindCameras(scope)
  bindGallery(scope)
  scope
    .bindEager(
      HomeBloc,
      get =>
        new HomeBloc({
          cloud: get(CloudProvider),
          flags: get(FlagDuzuvUseCase),
          analytics: get(AnalyticsUseCase),
          tokens: get(TokenStorageUseCase),
          cameras: get(CamerasBloc),
        }),
    )
    .bindEager(
      MediaTokenExpiryScheduler,
      get => new MediaTokenExpiryScheduler(get(MediaTokenUseCase), get(Gatekeeper), get(LifeCycle)),
    )
}
