import type { Key } from 'react'
import { provideWhileSignedIn } from '../../../kernel/scope'

/**
 * The scroll position of the list of cameras in pixels. Stored here because the page is removed while another tab is
 * open.
 */
export class CameraListScrollPosition {
  static readonly provided = provideWhileSignedIn(() => new CameraListScrollPosition())

  scrollOffset = 0
  /** How much higher than their minimum the rows are. Without this, the same position would show other rows. */
  readonly excessPx = new Map<Key, number>()
}
