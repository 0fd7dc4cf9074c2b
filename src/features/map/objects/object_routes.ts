import { defineRoute } from '../../../kernel/route'
import type { MapObjectsFilter } from '../../../models/map_objects/map_object_categories'
import type { MapShape } from '../../../models/map_objects/map_shape'
import type { MarkerModel } from '../../../models/map_objects/marker_model'

/** Result of the pages that filter and list map objects: an object to show on the map, or a new one to create. */
export type MapObjectToShowOrCreate =
  | { readonly kind: 'marker'; readonly marker: MarkerModel }
  | { readonly kind: 'tool'; readonly tool: MapShape }
  | { readonly kind: 'new'; readonly object: 'marker' | 'line' | 'area' }

/** Page to choose which markers, lines and areas the map shows. */
export const mapObjectsFilterRoute = defineRoute<void, MapObjectToShowOrCreate>(
  '/filter_map_objects',
  () => import('./map_objects_filter_page'),
)

export interface MapObjectListArgs {
  readonly filter: MapObjectsFilter
}

export const mapObjectListRoute = defineRoute<MapObjectListArgs, MapObjectToShowOrCreate>(
  '/filter_map_objects/map_objects',
  () => import('./map_object_list_page'),
)
