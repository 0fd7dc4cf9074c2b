import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { devicesTexts } from './devices_texts'

/** All devices in the user's order, all groups, and the groups that the user has selected. */
export interface GroupContainer {
  readonly cameras: readonly AppCameraModel[]
  /** Devices without a group come last, in a group of their own. */
  readonly allGroups: readonly CameraGroupModel[]
  /** The groups that the user has selected. Empty if all groups are shown. */
  readonly selectedGroups: readonly CameraGroupModel[]
}

const ungroupedId = -1

/**
 * Combines the devices and groups with the user's selection. Groups stay selected as long as they exist. `groups` is
 * undefined until they have been loaded.
 */
export function combineCamerasAndGroups(
  cameras: readonly AppCameraModel[],
  groups: readonly CameraGroupModel[] | undefined,
  selected: readonly number[],
): GroupContainer {
  const userGroups = groups?.filter(({ id }) => id !== ungroupedId) ?? []
  const grouped = new Set(userGroups.flatMap(({ devices }) => devices))
  const devices = cameras.map(({ id }) => id).filter(id => !grouped.has(id))
  const name = groups ? devicesTexts.ungrouped : devicesTexts.allDevices
  const ungrouped = devices.length > 0 ? [{ id: ungroupedId, name, devices }] : []
  const allGroups = [...userGroups, ...ungrouped]
  const selectedGroups = selected.flatMap(id => allGroups.find(group => group.id === id) ?? [])
  return { cameras, allGroups, selectedGroups }
}

/** Sorts devices in the order of the groups. Devices without a group come last. */
export function sortCamerasByGroup(
  cameras: readonly AppCameraModel[],
  groups: readonly CameraGroupModel[],
): readonly AppCameraModel[] {
  const order = [...new Set(groups.flatMap(({ devices }) => devices))]
  const placeOf = ({ id }: AppCameraModel) => (order.includes(id) ? order.indexOf(id) : order.length)
  return cameras.toSorted((one, other) => placeOf(one) - placeOf(other))
}

/**
 * Selects or deselects a group. If `group` is undefined or all groups are selected, the selection becomes empty, which
 * means that all groups are shown.
 */
export function toggleCameraGroupSelection(
  container: GroupContainer,
  group: CameraGroupModel | undefined,
): GroupContainer {
  const { allGroups, selectedGroups } = container
  if (!group) return { ...container, selectedGroups: [] }
  const others = selectedGroups.filter(({ id }) => id !== group.id)
  if (others.length < selectedGroups.length) return { ...container, selectedGroups: others }
  const isLastMissing = selectedGroups.length > 0 && selectedGroups.length === allGroups.length - 1
  return { ...container, selectedGroups: isLastMissing ? [] : [...selectedGroups, group] }
}

export type CameraListRow =
  | { readonly kind: 'camera'; readonly key: string; readonly camera: AppCameraModel }
  | {
      readonly kind: 'group'
      readonly key: string
      readonly group: CameraGroupModel
      readonly count: number
      readonly isOpen: boolean
    }

/** The rows of the device list. If the list is grouped, a device in two groups has a row in each of them. */
export function createCameraListRows(
  { cameras, allGroups, selectedGroups }: GroupContainer,
  isGrouped: boolean,
  closedGroups: readonly number[],
): readonly CameraListRow[] {
  if (!isGrouped) return cameras.map(camera => ({ kind: 'camera', key: camera.id, camera }))
  const byId = new Map(cameras.map(camera => [camera.id, camera]))
  const isShown = (group: CameraGroupModel) => selectedGroups.length === 0 || selectedGroups.includes(group)
  return allGroups.filter(isShown).flatMap((group): CameraListRow[] => {
    const members = group.devices.flatMap(id => byId.get(id) ?? [])
    const isOpen = members.length > 0 && !closedGroups.includes(group.id)
    const header: CameraListRow = { kind: 'group', key: `group_${group.id}`, group, count: members.length, isOpen }
    if (!isOpen) return [header]
    return [header, ...members.map(camera => ({ kind: 'camera' as const, key: `${group.id}_${camera.id}`, camera }))]
  })
}
