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

/** What the page that most likely comes first needs is brought from the first moment, beside everything else. */
export function fetchFirstPage(root: Scope): void {
  const places = root.get(Preferences)
  const wasAtHome = places.get(lastPlaceKey) === 'home'
  root.get(Router).pages.subscribe(([lowest]) => {
    if (lowest) places.set(lastPlaceKey, lowest.route === homeShell ? 'home' : undefined)
  })
  if (wasAtHome) for (const box of [groupsBox, camerasBox]) root.get(KeyValueStore).readAhead(box)
  // What doesn't arrive now is asked for again when the page opens.
  for (const page of wasAtHome ? [homeShell, camerasRoute] : [launchRoute]) void page.load().catch(() => {})
}

/** Runs behind the launch screen, which stays until the first page has something to show. */
export async function openFirstPage(root: Scope): Promise<void> {
  const router = root.get(Router)
  let isOutdated = false
  const goToUpdate = () => {
    isOutdated = true
    router.navigate(newAppVersionRoute)
  }
  const event = await root.get(SplashBloc).start(goToUpdate)
  // The cloud's word may have come while the session was taken up.
  if (isOutdated) return
  if (event === 'hasUpdate') goToUpdate()
  else if (event === 'restoreSuccess') router.navigate(camerasRoute)
  else if (event === 'isLocked') {
    router.navigate(launchRoute)
    void router.push(loginRoute, 'requestBiometry')
  }
  // A session that the cloud refuses has led there already, with a word about it.
  else if (router.currentRoutePath !== launchRoute.path) router.navigate(launchRoute)
}
