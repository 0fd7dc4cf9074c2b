import { route } from '../../kernel/route'
import type { Value } from '../../kernel/state'
import type { Filters } from '../../models/gallery/filter_kinds'
import type { SavedFilterPresetModel } from '../../models/gallery/saved_filter_preset_model'
import type { FilterSource } from '../../widgets/filters/filter_analytics'

/** The filter that is edited is the `FilterBloc` of the page that opens this one. */
export interface FilterPageArgument {
  readonly source: FilterSource
  /** What can be filtered by. All there is when left out. */
  readonly filters?: readonly Filters[]
  /** The first day that there can be anything from. */
  readonly creationDate?: Temporal.PlainDate | undefined
  readonly initialTab?: 'filters' | 'saved'
  /** How many media pass the filter, for a place that counts them. */
  readonly matching?: Value<number | undefined>
}

export const filterRoute = route<FilterPageArgument>('/filter', () => import('./filter_page'))

export interface EditFilterArgument {
  readonly preset: SavedFilterPresetModel
  readonly source: FilterSource
}

/** Gives true when the filter was saved. */
export const editFilterRoute = route<EditFilterArgument, boolean>('/edit_filter', () => import('./edit_filter_page'))
