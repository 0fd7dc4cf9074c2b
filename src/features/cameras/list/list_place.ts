import { inHome } from '../../../kernel/scope'

/** Where the list of cameras was left, in pixels: its page isn't kept while another tab shows. */
export class ListPlace {
  static readonly provided = inHome(() => new ListPlace())

  scrollOffset = 0
}
