import { ImageOff } from 'lucide-react'
import { useEffect } from 'react'
import { commonTexts } from '../kernel/common_texts'
import { DependencyScopeContext } from '../kernel/page_context'
import { RouterView } from '../kernel/router_view'
import type { DependencyScope } from '../kernel/scope'
import { LaunchScreenController } from '../platform/launch_screen_controller'
import { DialogsAndToasts } from '../widgets/feedback/dialogs_and_toasts'
import {
  CenteredLoadingSpinner,
  createTryAgainAction,
  PlaceholderWidget,
} from '../widgets/states/placeholders_and_shimmering_skeletons'
import { useRetryWhenOnline } from '../widgets/states/use_retry_when_online'
import { InAppMessages } from './home/in_app_messages'

/** Root component. */
export function AppWidget({ root }: { root: DependencyScope }) {
  return (
    <DependencyScopeContext value={root}>
      <RouterView
        loading={<CenteredLoadingSpinner />}
        failed={(retry, goBack) => <FailedPage retry={retry} goBack={goBack} />}
      />
      <DialogsAndToasts />
      <InAppMessages />
    </DependencyScopeContext>
  )
}

interface FailedPageProps {
  readonly retry: () => void
  readonly goBack: (() => void) | undefined
}

/** Shown if a page can't be loaded. Removes the launch screen, which would cover it if this is the first page. */
function FailedPage({ retry, goBack }: FailedPageProps) {
  useEffect(() => LaunchScreenController.release(), [])
  useRetryWhenOnline(retry)
  return (
    <PlaceholderWidget
      image={ImageOff}
      title={commonTexts.pageFailedTitle}
      action={createTryAgainAction(retry)}
      secondaryAction={goBack && { label: commonTexts.actionBack, onTap: goBack }}
    />
  )
}
