import { cameraGroupsTableName, camerasTableName } from '../domain/devices/stored_on_phone/device_table_names'
import { camerasRoute } from '../features/cameras/cameras_routes'
import { appUpdateRequiredRoute, launchPageRoute, loginRoute } from '../features/sign_in/sign_in_routes'
import { preloadPage } from '../kernel/route'
import { Router } from '../kernel/router'
import type { DependencyScope } from '../kernel/scope'
import { SecureStore } from '../platform/secure_store'
import { SynchronousStorage } from '../platform/synchronous_storage'
import { DurableStore } from '../storage/durable_store'
import { UserFolder } from '../storage/user_folder'
import { homeLayoutRoute } from './home/home_layout_route'
import { SplashBloc } from './splash_bloc'

/**
 * Key in `localStorage` for the name of the open folder. Only set while the home page is open: the next start then
 * prefetches that page.
 */
const lastFolderKey = 'last_home'

/** Prefetches code and data of the page that will probably come first, in parallel with startup. */
export function prefetchFirstAppPage(root: DependencyScope): void {
  const [storage, userFolder] = [root.get(SynchronousStorage), root.get(UserFolder)]
  const lastFolder = storage.get(lastFolderKey)
  root.get(Router).pages.subscribe(([lowest]) => {
    if (lowest)
      storage.set(lastFolderKey, lowest.route === homeLayoutRoute ? userFolder.current.value?.name : undefined)
  })
  // Opening the databases ahead saves time. Their first real use reports the error if that fails.
  root
    .get(DurableStore)
    .check()
    .catch(() => {})
  root
    .get(SecureStore)
    .listKeys()
    .catch(() => {})
  if (lastFolder !== undefined) userFolder.readAhead(lastFolder, [cameraGroupsTableName, camerasTableName])
  for (const page of lastFolder !== undefined ? [homeLayoutRoute, camerasRoute] : [launchPageRoute]) preloadPage(page)
}

/** Opens the first page. The launch screen stays visible until that page has content. */
export async function openFirstPage(root: DependencyScope): Promise<void> {
  const router = root.get(Router)
  let isOutdated = false
  const goToUpdate = () => {
    isOutdated = true
    router.navigate(appUpdateRequiredRoute)
  }
  const event = await root.get(SplashBloc).start(goToUpdate)
  // Stay on the page that asks for an update. It's already open if the version check has finished while the session was
  // being restored.
  if (isOutdated) return
  if (event === 'hasUpdate') goToUpdate()
  else if (event === 'restoreSuccess') router.navigate(camerasRoute)
  else if (event === 'isLocked') {
    router.navigate(launchPageRoute)
    void router.push(loginRoute, 'requestBiometry')
  }
  // Open the launch page, unless it's already open with the message that the server has ended the session.
  else if (router.currentRoutePath !== launchPageRoute.path) router.navigate(launchPageRoute)
}
