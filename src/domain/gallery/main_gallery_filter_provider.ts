import { provideInHomeScope } from '../../kernel/dependency_injection'
import { type AppliedGalleryFilter, FilterBloc } from './filter_bloc'

/** Gives pages with a filter of their own access to the main gallery's filter. */
export class MainGalleryFilterProvider {
  static readonly provided = provideInHomeScope(get => new MainGalleryFilterProvider(get(FilterBloc)))

  constructor(private readonly filters: Pick<FilterBloc, 'appliedFilter'>) {}

  get applied(): AppliedGalleryFilter {
    return this.filters.appliedFilter.value
  }
}
