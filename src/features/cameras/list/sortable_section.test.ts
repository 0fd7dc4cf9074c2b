/*
 * Checks which rows may be sorted together, and where that section starts in the whole list, using
 * rows built by the real list code.
 */
import { expect, it } from 'vitest'
import {
  type CameraListRow,
  combineCamerasAndGroups,
  createCameraListRows,
} from '../../../domain/devices/cameras_and_selected_groups'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { findSortableSectionContainingRow } from './sortable_section'

const cameras = ['a', 'b', 'c', 'd'].map(id => AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '' }))
/**
 * Device b is in both groups, so its rows need separate keys, 7_b and 8_b. Group 7 lists b before
 * a, which shows that the group's own order is kept.
 */
const groups = [
  { id: 7, name: 'Creek', devices: ['b', 'a'] },
  { id: 8, name: 'Ridge', devices: ['b', 'c'] },
]
const container = combineCamerasAndGroups(cameras, groups, [])
const keysOf = (rows: readonly CameraListRow[], key: string) =>
  findSortableSectionContainingRow(rows, key)?.rows.map(row => row.key)

// For 8_b, the header of group 7 and its two devices take indexes 0 to 2 and the header of group 8
// takes 3, so the section starts at 4.
it.each([
  [false, 'b', ['a', 'b', 'c', 'd'], 0],
  [true, '7_b', ['7_b', '7_a'], 1],
  [true, '8_b', ['8_b', '8_c'], 4],
  [true, 'group_8', ['group_7', 'group_8'], 0],
])('with groups %s, %s can be sorted among %j', (isGrouped, key, keys, firstIndex) => {
  const rows = createCameraListRows(container, isGrouped, [])
  expect(keysOf(rows, key)).toEqual(keys)
  expect(findSortableSectionContainingRow(rows, key)?.firstIndex).toBe(firstIndex)
})

it('doesn’t sort devices without a group, or their header', () => {
  // Device d is in neither group, so it lands under the header with id -1, and negative ids can't
  // be sorted.
  const rows = createCameraListRows(container, true, [])
  expect(keysOf(rows, '-1_d')).toBeUndefined()
  expect(keysOf(rows, 'group_-1')).toBeUndefined()
})
