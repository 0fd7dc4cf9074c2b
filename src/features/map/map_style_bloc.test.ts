import { BehaviorSubject } from 'rxjs'
import { expect, test } from 'vitest'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { PreferenceStore } from '../../storage/preference_store'
import { MapStyleBloc } from './map_style_bloc'

test('restores monthly satellite images only while their feature flag is on', () => {
  const stored = new BehaviorSubject('monthlySatellite')
  const preferences = {
    of: () => stored,
    set: (_: unknown, style: string) => stored.next(style),
  } as unknown as PreferenceStore
  const cameras = { cameras: { records: new BehaviorSubject(undefined) } } as unknown as LocalCamerasUseCase
  const flags = new Gatekeeper()
  const off = new MapStyleBloc(preferences, cameras, flags)
  expect(off.layers.value.style).toBe('satellite')
  off.dispose()

  flags.install(new Map([['monthly_satellite_map', true]]))
  const on = new MapStyleBloc(preferences, cameras, flags)
  expect(on.layers.value.style).toBe('monthlySatellite')
  flags.install(new Map())
  expect(on.layers.value.style).toBe('satellite')
  on.dispose()
})
