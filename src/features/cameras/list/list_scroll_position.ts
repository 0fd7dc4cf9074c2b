import { homeScoped } from '../../../kernel/scope'

/**
 * The scroll position of the list of cameras in pixels. Stored here because the page is removed while another tab is open.
 */
export class ListScrollPosition {
  static readonly provided = homeScoped(() => new ListScrollPosition())

  scrollOffset = 0
}
