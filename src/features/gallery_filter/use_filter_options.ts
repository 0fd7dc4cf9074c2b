import { useServerDataUpdates } from '../../cloud/use_server_data'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { FilterUseCase, type SelectableCamerasAndGroups } from '../../domain/gallery/filter_use_case'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'

/** The cameras and groups that the user can filter by. Keeps them up to date while the component is visible. */
export function useFilterOptions(): SelectableCamerasAndGroups {
  useServerDataUpdates(useDependency(CamerasBloc).request)
  useServerDataUpdates(useDependency(CamerasGroupUseCase).request)
  return useObservableValue(useDependency(FilterUseCase).options)
}
