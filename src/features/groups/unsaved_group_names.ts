import { inHome } from '../../kernel/scope'

/**
 * New names of groups that couldn't be saved when the user left the page. They are in the text field again when it's
 * reopened.
 */
export class UnsavedGroupNames {
  static readonly provided = inHome(() => new UnsavedGroupNames())

  /** The unsaved names, by group ID. */
  readonly unsaved = new Map<number, string>()
}
