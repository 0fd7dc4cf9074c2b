import { expect, it } from 'vitest'
import type { CameraSettingsModel } from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { ServerData } from '../../kernel/server_data'
import { CamerasToCopySettingTo } from './cameras_to_copy_setting_to'

it('copies to the selected cameras only if copying is on, and tracks each change with them', () => {
  const cameras = ['a', 'b', 'c'].map(id => ({ camera: { id }, settings: {} }) as unknown as CameraSettingsModel)
  const idsOf = (targets: readonly CameraSettingsModel[]) => targets.map(({ camera }) => camera.id).join('')
  const tracked: string[] = []
  const choice = new CamerasToCopySettingTo(
    {
      candidates: new ServerData<readonly CameraSettingsModel[]>(async () => cameras),
      copyTargets: () => ({ matching: cameras.slice(0, 2), excluded: [] }),
    },
    'timeFormat',
    (event, selected) => tracked.push(`${event.replace(/Export Setting[ _]/, '')}: ${idsOf(selected)}`),
  )
  expect(choice.targets).toEqual([])
  choice.setOn(true)
  choice.toggle('a')
  expect(idsOf(choice.targets)).toBe('b')
  choice.toggleAll()
  choice.toggleAll()
  choice.toggle('a')
  expect(tracked).toEqual([
    'Enabled: ab',
    'Camera Deselected: b',
    'Camera Selected: ab',
    'Camera Deselected: ',
    'Camera Selected: a',
  ])
})
