import { Feedback } from '../../kernel/feedback'
import type { OpenPage } from '../../kernel/open_page'
import type { Route } from '../../kernel/route'
import { Router } from '../../kernel/router'
import { inHome } from '../../kernel/scope'

/**
 * What a notification or link opens lies over whatever was open, and back leads there. Only what the last one has opened
 * gives way to the next: ten bucks in a night are no ten pages to go back through.
 */
export class PushedPages {
  static readonly provided = inHome(get => new PushedPages(get(Router), get(Feedback)))

  #last: OpenPage | undefined

  constructor(
    private readonly router: Pick<Router, 'pages' | 'push' | 'replace'>,
    private readonly feedback: Pick<Feedback, 'overlays'>,
  ) {}

  show<Argument>(route: Route<Argument>, argument: Argument): void {
    const { pages } = this.router
    // In a dialog over it the user may be deciding something.
    const isFree = this.feedback.overlays.value.length === 0
    const anyRoute = route as Route<unknown>
    if (isFree && this.#last && pages.value.at(-1) === this.#last) this.router.replace(anyRoute, argument)
    else void this.router.push(anyRoute, argument)
    this.#last = pages.value.at(-1)
  }
}
