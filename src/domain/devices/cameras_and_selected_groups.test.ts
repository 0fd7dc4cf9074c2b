/*
 * Checks how devices and groups are combined, how selecting groups narrows the list and which rows
 * result. The tests share one container, which works because toggling returns a new one.
 */
import { expect, it } from 'vitest'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import {
  combineCamerasAndGroups,
  createCameraListRows,
  type GroupContainer,
  toggleCameraGroupSelection,
} from './cameras_and_selected_groups'

const cameras = ['a', 'b', 'c'].map(id => AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '' }))
const group = (id: number, ...devices: string[]): CameraGroupModel => ({ id, name: `${id}`, devices })
/**
 * 'gone' names a device that isn't in the list, 'a' is in two groups and 'c' in none.
 */
const container = combineCamerasAndGroups(cameras, [group(1, 'b', 'a', 'gone'), group(2, 'a')], [])
const pick = (from: GroupContainer, id: number) =>
  toggleCameraGroupSelection(
    from,
    from.allGroups.find(each => each.id === id),
  )
const picked = ({ selectedGroups }: GroupContainer) => selectedGroups.map(({ id }) => id)
const keys = (of: GroupContainer, isGrouped = true, closed: readonly number[] = []) =>
  createCameraListRows(of, isGrouped, closed).map(({ key }) => key)

it('collects devices without a group in a group of their own at the end', () => {
  expect(container.allGroups.map(({ id, devices }) => [id, devices.length])).toEqual([
    [1, 3],
    [2, 1],
    [-1, 1],
  ])
  // Feeding the result back in, with its group -1, must not add a second such group.
  const again = combineCamerasAndGroups(cameras, container.allGroups, [])
  expect(again.allGroups).toEqual(container.allGroups)
})

it('shows all devices again when the last remaining group is selected', () => {
  const two = pick(pick(container, 1), 2)
  expect(picked(two)).toEqual([1, 2])
  // With 1 and 2 selected, adding -1 would select all three groups, which is the same as no
  // selection.
  expect(picked(pick(two, -1))).toEqual([])
  expect(picked(pick(two, 1))).toEqual([2])
  expect(picked(toggleCameraGroupSelection(two, undefined))).toEqual([])
})

it('deselects a group that doesn’t exist any more', () => {
  // 1 and 2 were selected, but only group 2 is still there.
  expect(picked(combineCamerasAndGroups(cameras, [group(2, 'a', 'b')], picked(pick(pick(container, 1), 2))))).toEqual([
    2,
  ])
})

it('lists devices without groups, or under each of their groups', () => {
  expect(keys(container, false)).toEqual(['a', 'b', 'c'])
  // The group's ID is part of each key, because 'a' appears under both groups and keys must
  // differ. 'b' comes before 'a' as in the group, and 'gone' gets no row.
  expect(keys(container)).toEqual(['group_1', '1_b', '1_a', 'group_2', '2_a', 'group_-1', '-1_c'])
  // A closed group keeps its heading and loses its devices.
  expect(keys(container, true, [1, -1])).toEqual(['group_1', 'group_2', '2_a', 'group_-1'])
  expect(keys(pick(container, -1))).toEqual(['group_-1', '-1_c'])
})
