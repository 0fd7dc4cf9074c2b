import { ImageOff } from 'lucide-react'
import { commonTexts } from '../kernel/common_texts'
import { ScopeContext } from '../kernel/page_context'
import { RouterView } from '../kernel/router_view'
import type { Scope } from '../kernel/scope'
import { FeedbackHost } from '../widgets/feedback/feedback_host'
import { LoadingView, PlaceholderWidget } from '../widgets/states/state_views'

/** The root of everything that is seen. */
export function AppWidget({ root }: { root: Scope }) {
  return (
    <ScopeContext value={root}>
      <RouterView
        loading={<LoadingView />}
        failed={(tryAgain, goBack) => (
          <PlaceholderWidget
            image={ImageOff}
            title={commonTexts.pageFailedTitle}
            action={{ label: commonTexts.actionTryAgain, onTap: tryAgain }}
            secondaryAction={goBack && { label: commonTexts.actionBack, onTap: goBack }}
          />
        )}
      />
      <FeedbackHost />
    </ScopeContext>
  )
}
