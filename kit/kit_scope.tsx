import { type ReactNode, useEffect, useState } from 'react'
import { BehaviorSubject, NEVER } from 'rxjs'
import { BackButtonHandlerStack } from '../src/kernel/back_button'
import { Feedback } from '../src/kernel/feedback'
import { DependencyScopeContext } from '../src/kernel/page_context'
import { Router } from '../src/kernel/router'
import { DependencyScope } from '../src/kernel/scope'
import { AppLifeCycle, BrowserAppLifeCycle } from '../src/platform/life_cycle'
import { PhoneNetworkStatus } from '../src/platform/network'
import { DialogsAndToasts } from '../src/widgets/feedback/dialogs_and_toasts'

class KitNetwork extends PhoneNetworkStatus {
  readonly isUp = new BehaviorSubject(true)
  async ping(): Promise<void> {}
}

function createKitScope(): DependencyScope {
  const scope = new DependencyScope('kit')
  const backButton = new BackButtonHandlerStack()
  backButton.connect(window)
  return scope
    .bind(BackButtonHandlerStack, () => backButton)
    .bind(AppLifeCycle, () => new BrowserAppLifeCycle())
    .bind(PhoneNetworkStatus, () => new KitNetwork())
    .bind(Router, get => new Router(scope, get(BackButtonHandlerStack)))
    .bind(Feedback, get => new Feedback(backButton, get(Router), () => 'usual', NEVER))
}

/**
 * The environment that a sample needs: dialogs, sheets, messages, back button, and a phone with or without a
 * connection.
 */
export function KitScope({ isOnline = true, children }: { readonly isOnline?: boolean; readonly children: ReactNode }) {
  const [scope] = useState(createKitScope)
  useEffect(() => {
    const network = scope.get(PhoneNetworkStatus)
    if (network instanceof KitNetwork) network.isUp.next(isOnline)
  }, [scope, isOnline])
  return (
    <DependencyScopeContext value={scope}>
      {children}
      <DialogsAndToasts />
    </DependencyScopeContext>
  )
}
