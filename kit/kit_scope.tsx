import { type ReactNode, useEffect, useState } from 'react'
import { BehaviorSubject } from 'rxjs'
import { BackButton } from '../src/kernel/back_button'
import { Feedback } from '../src/kernel/feedback'
import { ScopeContext } from '../src/kernel/page_context'
import { Router } from '../src/kernel/router'
import { Scope } from '../src/kernel/scope'
import { BrowserLifeCycle, LifeCycle } from '../src/platform/life_cycle'
import { Network } from '../src/platform/network'
import { FeedbackHost } from '../src/widgets/feedback/feedback_host'

class KitNetwork extends Network {
  readonly isUp = new BehaviorSubject(true)
  ping(): Promise<boolean> {
    return Promise.resolve(this.isUp.value)
  }
}

function createKitScope(): Scope {
  const scope = new Scope('kit')
  const backButton = new BackButton()
  backButton.connect(window)
  return scope
    .bind(BackButton, () => backButton)
    .bind(LifeCycle, () => new BrowserLifeCycle())
    .bind(Network, () => new KitNetwork())
    .bind(Router, get => new Router(scope, get(BackButton)))
    .bind(Feedback, get => new Feedback(get(BackButton), get(Router), () => 'usual'))
}

/** The environment that a sample needs: dialogs, sheets, messages, back button, and a phone with or without a connection. */
export function KitScope({ isOnline = true, children }: { readonly isOnline?: boolean; readonly children: ReactNode }) {
  const [scope] = useState(createKitScope)
  useEffect(() => {
    const network = scope.get(Network)
    if (network instanceof KitNetwork) network.isUp.next(isOnline)
  }, [scope, isOnline])
  return (
    <ScopeContext value={scope}>
      {children}
      <FeedbackHost />
    </ScopeContext>
  )
}
