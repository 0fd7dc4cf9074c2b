import { defineRoute } from '../../kernel/route'
import type { ObservableValue } from '../../kernel/state'
import type { Filters } from '../../models/gallery/available_filters'
import type { SavedFilterPresetModel } from '../../models/gallery/saved_filter_preset_model'
import type { FilterSource } from '../../widgets/filters/filter_analytics'

/** Arguments of the filter page, which edits the `FilterBloc` of the page that opens it. */
export interface GalleryFilterPageArgs {
  readonly source: FilterSource
  /** The kinds of filters to offer instead of the default ones. */
  readonly filters?: readonly Filters[]
  /** The first day that can be selected. */
  readonly creationDate?: Temporal.PlainDate | undefined
  readonly initialTab?: 'filters' | 'saved'
  /** How many photos and videos match the filter. Undefined if the page that opens the filter doesn't count them. */
  readonly matchCount?: ObservableValue<number | undefined>
}

export const galleryFilterRoute = defineRoute<GalleryFilterPageArgs>('/filter', () => import('./filter_page'))

export interface SavedFilterEditorArgs {
  readonly preset: SavedFilterPresetModel
  readonly source: FilterSource
}

/** Resolves to true if the filter was saved. */
export const savedFilterEditorRoute = defineRoute<SavedFilterEditorArgs, boolean>(
  '/edit_filter',
  () => import('./edit_filter_page'),
)
