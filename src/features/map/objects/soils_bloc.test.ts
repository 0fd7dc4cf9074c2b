import { expect, it, vi } from 'vitest'
import { AppFailure } from '../../../kernel/failure'
import type { SoilDataModel } from '../../../models/map_objects/map_shape'
import { MapAreaSoilsBloc } from './soils_bloc'

it('passes the earlier attempt when a soil is saved again after an unknown outcome', async () => {
  const create = vi.fn(async (..._: unknown[]) => ({}) as never)
  const bloc = new MapAreaSoilsBloc({ send: async () => ({ soils: [] }) as never }, { create }, 'field')
  const [loam, sand] = ['Loam', 'Sand'].map(
    muName => ({ muName, color: 'ff38eb55', wkt: [] }) as unknown as SoilDataModel,
  )
  create.mockRejectedValueOnce(new AppFailure('unclear', 'on purpose'))
  await expect(bloc.save(loam as SoilDataModel)).rejects.toThrow()
  await bloc.save(sand as SoilDataModel)
  await bloc.save(loam as SoilDataModel)
  const [first, other, second] = create.mock.calls
  expect(other?.[1]).toBeUndefined()
  expect(second).toEqual([first?.[0], [first?.[0]]])
})
