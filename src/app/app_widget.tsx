import { ImageOff } from 'lucide-react'
import { useEffect } from 'react'
import { commonTexts } from '../kernel/common_texts'
import { ScopeContext } from '../kernel/page_context'
import { RouterView } from '../kernel/router_view'
import type { Scope } from '../kernel/scope'
import { LaunchScreen } from '../platform/launch_screen'
import { FeedbackHost } from '../widgets/feedback/feedback_host'
import { LoadingView, PlaceholderWidget, tryAgain } from '../widgets/states/state_views'
import { InAppMessages } from './home/in_app_messages'

/** Root component. */
export function AppWidget({ root }: { root: Scope }) {
  return (
    <ScopeContext value={root}>
      <RouterView loading={<LoadingView />} failed={(retry, goBack) => <FailedPage retry={retry} goBack={goBack} />} />
      <FeedbackHost />
      <InAppMessages />
    </ScopeContext>
  )
}

interface FailedPageProps {
  readonly retry: () => void
  readonly goBack: (() => void) | undefined
}

/** Shown if a page can't be loaded. Removes the launch screen, which would cover it if this is the first page. */
function FailedPage({ retry, goBack }: FailedPageProps) {
  useEffect(() => LaunchScreen.release(), [])
  return (
    <PlaceholderWidget
      image={ImageOff}
      title={commonTexts.pageFailedTitle}
      action={tryAgain(retry)}
      secondaryAction={goBack && { label: commonTexts.actionBack, onTap: goBack }}
    />
  )
}
