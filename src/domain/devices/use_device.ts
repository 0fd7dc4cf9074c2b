import { useContext, useEffect, useRef } from 'react'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { Feedback } from '../../kernel/feedback'
import { PageStackEntryContext, useDependency, useRouter } from '../../kernel/page_context'
import { type Loadable, useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { GroupContainer } from './cameras_and_selected_groups'
import { CamerasBloc } from './cameras_bloc'
import { CamerasGroupUseCase } from './cameras_group_use_case'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/** The current data of a device. Undefined until it has been loaded. */
export function useDeviceById(id: string): AppCameraModel | undefined {
  const { cameras } = useDependency(LocalCamerasUseCase)
  return useObservableValue(cameras.records, all => all?.find(camera => camera.id === id))
}

/** The user's devices and groups. Keeps them up to date while the component is visible. */
export function useDeviceList(): Loadable<GroupContainer> {
  const { request, container } = useDependency(CamerasBloc)
  useServerDataUpdates(request)
  useServerDataUpdates(useDependency(CamerasGroupUseCase).request)
  return useObservableValue(container)
}

/** Loads the devices if they are missing. For components that need them, but not their latest state. */
export function useLoadDevicesIfMissing(): void {
  const { request, container } = useDependency(CamerasBloc)
  useServerDataUpdates(useObservableValue(container, ({ data }) => data === undefined) ? request : undefined)
}

/** Returns the current data of a device. Until it is loaded, returns `opened`, the data that the page received. */
export const useUpToDateDevice = (opened: AppCameraModel): AppCameraModel => useDeviceById(opened.id) ?? opened

/** Explains why a device isn't in the list anymore. */
export const getDeviceGoneMessage = (name: string, isForeign: boolean | undefined): string =>
  (isForeign ? texts.noLongerShared : texts.removed)(name)

/** Closes the page with a message if its device disappears from the list, for example because another phone removed it. */
export function useClosePageWithDevice(
  device: (Pick<AppCameraModel, 'id' | 'name'> & { readonly isForeign?: boolean | undefined }) | undefined,
): void {
  const { id = '', name = '', isForeign } = device ?? {}
  const router = useRouter()
  const page = useContext(PageStackEntryContext)
  const feedback = useDependency(Feedback)
  const isListed = useDeviceById(id) !== undefined
  const wasListed = useRef(isListed)
  useEffect(() => {
    if (wasListed.current && !isListed && page) {
      feedback.showMessage(getDeviceGoneMessage(name, isForeign), { force: true })
      router.closeFinished(page)
    }
    wasListed.current = isListed
  }, [isListed, page, feedback, router, isForeign, name])
}
