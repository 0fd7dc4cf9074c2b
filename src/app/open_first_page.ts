import { camerasRoute } from '../features/cameras/cameras_routes'
import { launchRoute, newAppVersionRoute } from '../features/sign_in/sign_in_routes'
import { SplashBloc } from '../features/sign_in/splash_bloc'
import { TokenStorageUseCase } from '../features/sign_in/token_storage_use_case'
import { Router } from '../kernel/router'
import type { Scope } from '../kernel/scope'
import { homeShell } from './home/home_shell'

/** Runs behind the launch screen, which stays until the first page has something to show. */
export async function openFirstPage(root: Scope): Promise<void> {
  const router = root.get(Router)
  const isRemembered = (await root.get(TokenStorageUseCase).read('refreshToken')) !== undefined
  // Its code travels while the stored state is brought back.
  const first = isRemembered ? [homeShell, camerasRoute] : [launchRoute]
  for (const page of first) void page.load().catch(() => {})

  const goToUpdate = () => router.navigate(newAppVersionRoute)
  const event = await root.get(SplashBloc).start(goToUpdate)
  if (event === 'hasUpdate') goToUpdate()
  else if (event === 'restoreSuccess') router.navigate(camerasRoute)
  else router.navigate(launchRoute)
}
