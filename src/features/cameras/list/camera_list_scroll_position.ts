import { provideWhileSignedIn } from '../../../kernel/scope'

/**
 * The scroll position of the list of cameras in pixels. Stored here because the page is removed while another tab is
 * open.
 */
export class CameraListScrollPosition {
  static readonly provided = provideWhileSignedIn(() => new CameraListScrollPosition())

  scrollOffset = 0
}
