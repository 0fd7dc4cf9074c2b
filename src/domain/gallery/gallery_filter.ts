import { inHome } from '../../kernel/scope'
import { type AppliedFilter, FilterBloc } from './filter_bloc'

/** What the gallery of all cameras is filtered by, for who asks from a place with a filter of its own. */
export class GalleryFilter {
  static readonly provided = inHome(get => new GalleryFilter(get(FilterBloc)))

  constructor(private readonly filters: Pick<FilterBloc, 'appliedFilter'>) {}

  get applied(): AppliedFilter {
    return this.filters.appliedFilter.value
  }
}
