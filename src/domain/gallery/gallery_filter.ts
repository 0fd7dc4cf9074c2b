import { inHome } from '../../kernel/scope'
import { type AppliedFilter, FilterBloc } from './filter_bloc'

/** The filter of the main gallery, for pages that have a filter of their own. */
export class GalleryFilter {
  static readonly provided = inHome(get => new GalleryFilter(get(FilterBloc)))

  constructor(private readonly filters: Pick<FilterBloc, 'appliedFilter'>) {}

  get applied(): AppliedFilter {
    return this.filters.appliedFilter.value
  }
}
