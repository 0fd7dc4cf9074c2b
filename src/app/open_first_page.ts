import { camerasBox, groupsBox } from '../domain/devices/device_boxes'
import { camerasRoute } from '../features/cameras/cameras_routes'
import { launchRoute, loginRoute, newAppVersionRoute } from '../features/sign_in/sign_in_routes'
import { Router } from '../kernel/router'
import type { Scope } from '../kernel/scope'
import { Preferences } from '../platform/preferences'
import { KeyValueStore } from '../storage/key_value_store'
import { homeShell } from './home/home_shell'
import { SplashBloc } from './splash_bloc'

const lastPlaceKey = 'last_place'

/** Prefetches code and data of the page that will probably come first, in parallel with startup. */
export function fetchFirstPage(root: Scope): void {
  const places = root.get(Preferences)
  const wasAtHome = places.get(lastPlaceKey) === 'home'
  root.get(Router).pages.subscribe(([lowest]) => {
    if (lowest) places.set(lastPlaceKey, lowest.route === homeShell ? 'home' : undefined)
  })
  if (wasAtHome) for (const box of [groupsBox, camerasBox]) root.get(KeyValueStore).readAhead(box)
  // Ignore failures: the page loads them again when it opens.
  for (const page of wasAtHome ? [homeShell, camerasRoute] : [launchRoute]) void page.load().catch(() => {})
}

/** Opens the first page. Meanwhile the launch screen is shown, until that page has content. */
export async function openFirstPage(root: Scope): Promise<void> {
  const router = root.get(Router)
  let isOutdated = false
  const goToUpdate = () => {
    isOutdated = true
    router.navigate(newAppVersionRoute)
  }
  const event = await root.get(SplashBloc).start(goToUpdate)
  // Stay on the page that asks for an update. It's already open if the version check has finished while the session was
  // being restored.
  if (isOutdated) return
  if (event === 'hasUpdate') goToUpdate()
  else if (event === 'restoreSuccess') router.navigate(camerasRoute)
  else if (event === 'isLocked') {
    router.navigate(launchRoute)
    void router.push(loginRoute, 'requestBiometry')
  }
  // Open the launch page, unless it's open already: if the server has rejected the session, it was opened with a
  // message.
  else if (router.currentRoutePath !== launchRoute.path) router.navigate(launchRoute)
}
