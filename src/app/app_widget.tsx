import { mdiImageBrokenVariant } from '@mdi/js'
import { ThemeProvider } from '@mui/material/styles'
import { commonTexts } from '../kernel/common_texts'
import { ScopeContext } from '../kernel/page_context'
import { RouterView } from '../kernel/router_view'
import type { Scope } from '../kernel/scope'
import { theme } from '../theme/theme'
import { FeedbackHost } from '../widgets/feedback_host'
import { LoadingView, PlaceholderWidget } from '../widgets/state_views'

/** The root of everything that is seen. */
export function AppWidget({ root }: { root: Scope }) {
  return (
    <ThemeProvider theme={theme}>
      <ScopeContext value={root}>
        <RouterView
          loading={<LoadingView />}
          failed={(tryAgain, goBack) => (
            <PlaceholderWidget
              image={mdiImageBrokenVariant}
              title={commonTexts.pageFailedTitle}
              action={{ label: commonTexts.actionTryAgain, onTap: tryAgain }}
              secondaryAction={goBack && { label: commonTexts.actionBack, onTap: goBack }}
            />
          )}
        />
        <FeedbackHost />
      </ScopeContext>
    </ThemeProvider>
  )
}
