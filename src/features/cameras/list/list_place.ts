import { inHome } from '../../../kernel/scope'

/**
 * The scroll position of the list of cameras in pixels. Stored here because the page is removed while another tab is open.
 */
export class ListPlace {
  static readonly provided = inHome(() => new ListPlace())

  scrollOffset = 0
}
