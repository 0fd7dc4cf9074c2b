import { provideWhileSignedIn } from '../../kernel/scope'
import { type AppliedGalleryFilter, FilterBloc } from './filter_bloc'

/** Gives access to the main gallery's filter. Pages that have their own filter can start with a copy of it. */
export class FilterOfGalleryTab {
  static readonly provided = provideWhileSignedIn(get => new FilterOfGalleryTab(get(FilterBloc)))

  constructor(private readonly filters: Pick<FilterBloc, 'appliedFilter'>) {}

  get applied(): AppliedGalleryFilter {
    return this.filters.appliedFilter.value
  }
}
