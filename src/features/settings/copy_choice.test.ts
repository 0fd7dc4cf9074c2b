import { BehaviorSubject } from 'rxjs'
import { expect, it } from 'vitest'
import type { CameraSettingsModel } from '../../domain/devices/settings/multicam_use_case'
import { ready } from '../../kernel/state'
import { CopyChoice } from './copy_choice'

it('copies to the ticked cameras once it is switched on, and tells of each step with them', () => {
  const cameras = ['a', 'b', 'c'].map(id => ({ camera: { id }, settings: {} }) as unknown as CameraSettingsModel)
  const idsOf = (targets: readonly CameraSettingsModel[]) => targets.map(({ camera }) => camera.id).join('')
  const told: string[] = []
  const choice = new CopyChoice(
    {
      candidates: new BehaviorSubject(ready(cameras)),
      loadCandidates: async () => {},
      copyTargets: () => ({ matching: cameras.slice(0, 2), leftOut: [] }),
    },
    'timeFormat',
    (event, ticked) => told.push(`${event.replace(/Export Setting[ _]/, '')}: ${idsOf(ticked)}`),
  )
  expect(choice.targets).toEqual([])
  choice.turn(true)
  choice.toggle('a')
  expect(idsOf(choice.targets)).toBe('b')
  choice.toggleAll()
  choice.toggleAll()
  choice.toggle('a')
  expect(told).toEqual([
    'Enabled: ab',
    'Camera Deselected: b',
    'Camera Selected: ab',
    'Camera Deselected: ',
    'Camera Selected: a',
  ])
})
