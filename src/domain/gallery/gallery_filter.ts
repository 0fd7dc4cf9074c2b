import { provideInHomeScope } from '../../kernel/dependency_injection'
import { type AppliedFilter, FilterBloc } from './filter_bloc'

/** Gives pages with a filter of their own access to the main gallery's filter. */
export class GalleryFilter {
  static readonly provided = provideInHomeScope(get => new GalleryFilter(get(FilterBloc)))

  constructor(private readonly filters: Pick<FilterBloc, 'appliedFilter'>) {}

  get applied(): AppliedFilter {
    return this.filters.appliedFilter.value
  }
}
