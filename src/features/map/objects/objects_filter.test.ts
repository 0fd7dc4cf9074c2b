import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import {
  allMapObjectsFilter,
  buildMapObjectCategoryTree,
  type MapObjectsFilter,
} from '../../../models/map_objects/map_object_categories'
import { MapObjectsFilterBloc } from './map_objects_filter_bloc'

it('doesn’t limit an end of the period that the user hasn’t chosen, so that later markers are included', () => {
  const filter = new BehaviorSubject<MapObjectsFilter>(allMapObjectsFilter)
  const root = buildMapObjectCategoryTree([
    { category: 'All', parentCategory: undefined, displayName: 'All' },
    { category: 'Stands', parentCategory: undefined, displayName: 'Stands' },
  ])
  const categories = { cachedTree: root, load: async () => root, oldestObjectDate: async () => '2023-01-01T00:00' }
  const open = () => new MapObjectsFilterBloc({ filter, setFilter: vi.fn(next => filter.next(next)) }, categories)
  const bloc = open()
  bloc.setDates({ hasDates: true })
  expect(bloc.filter).toEqual(allMapObjectsFilter)
  bloc.setDates({ from: '2024-05-01T00:00' })
  bloc.apply()
  expect(filter.value).toEqual({ ...allMapObjectsFilter, from: '2024-05-01T00:00' })
  expect(open().state.value).toMatchObject({ hasDates: true, chosenEnds: ['from'] })
})
