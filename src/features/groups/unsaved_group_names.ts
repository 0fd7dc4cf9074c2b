import { provideWhileSignedIn } from '../../kernel/scope'

/**
 * New names of groups that couldn't be saved when the user left the group's page. When the user opens the page again,
 * its text field contains the unsaved name.
 */
export class UnsavedGroupNames {
  static readonly provided = provideWhileSignedIn(() => new UnsavedGroupNames())

  /** The unsaved names, by group ID. */
  readonly unsaved = new Map<number, string>()
}
