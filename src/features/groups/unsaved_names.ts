import { inHome } from '../../kernel/scope'

/** New names of groups that the cloud didn't take when their page was left. There they stand in the field again. */
export class UnsavedNames {
  static readonly provided = inHome(() => new UnsavedNames())

  /** By the group's id. */
  readonly unsaved = new Map<number, string>()
}
