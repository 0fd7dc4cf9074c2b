import { Feedback } from '../../kernel/feedback'
import type { PageStackEntry } from '../../kernel/page_stack_entry'
import type { Route } from '../../kernel/route'
import { Router } from '../../kernel/router'
import { provideWhileSignedIn } from '../../kernel/scope'

/**
 * Opens the pages of notifications and links on top of the current page. If the top page was opened by the previous
 * notification, it's replaced. So after ten notifications, the user doesn't have to go back ten times.
 */
export class LinkedPageOpener {
  static readonly provided = provideWhileSignedIn(get => new LinkedPageOpener(get(Router), get(Feedback)))

  #last: PageStackEntry | undefined

  constructor(
    private readonly router: Pick<Router, 'pages' | 'push' | 'replace'>,
    private readonly feedback: Pick<Feedback, 'overlays'>,
  ) {}

  show<Argument>(route: Route<Argument>, argument: Argument): void {
    const { pages } = this.router
    // If a dialog is open, don't replace the page below it: the user may be busy with the dialog.
    const hasNoDialog = this.feedback.overlays.value.length === 0
    const anyRoute = route as Route<unknown>
    if (hasNoDialog && this.#last && pages.value.at(-1) === this.#last) this.router.replace(anyRoute, argument)
    else void this.router.push(anyRoute, argument)
    this.#last = pages.value.at(-1)
  }
}
