import { FileText } from 'lucide-react'
import { useState } from 'react'
import { fetchWithIdleTimeout } from '../../cloud/idle_timeout_fetch'
import { useAsyncData } from '../../cloud/use_async_data'
import { AppLogger } from '../../diagnostics/app_logger'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { defineTexts } from '../../kernel/texts'
import {
  CenteredLoadingSpinner,
  createTryAgainAction,
  PlaceholderWidget,
  useIsOffline,
} from '../states/placeholders_and_shimmering_skeletons'
import { Button } from '../touch/button'
import { openExternalLink } from '../touch/open_external_link'
import styles from './web_page_view.module.css'

const texts = defineTexts({ openInBrowser: 'Open in browser' })

interface WebPageViewProps {
  readonly url: string
  readonly title: string
  /** Title of the error if the page doesn't load. */
  readonly failed: string
}

/**
 * Shows a page of the vendor's website within the app. Also offers to open it in the browser, because its host may
 * forbid other pages to show it. The app can't detect that: it only sees an empty iframe.
 */
export function WebPageView({ url, title, failed }: WebPageViewProps) {
  // An iframe doesn't report whether its page could be loaded. So a separate request checks the URL before the iframe is
  // shown.
  const [{ status }, load] = useAsyncData(
    signal => fetchWithIdleTimeout(url, { mode: 'no-cors' }, async () => {}, { about: url, isReadOnly: true, signal }),
    { freshForMs: Number.POSITIVE_INFINITY, onError: failure => AppLogger.e(`Failed to load '${url}'`, failure) },
  )
  const [isShown, setIsShown] = useState(false)
  const isOffline = useIsOffline()
  const feedback = useDependency(Feedback)
  const openInBrowser = { label: texts.openInBrowser, onTap: () => void openExternalLink(feedback, url) }
  if (status === 'failed') {
    return (
      <PlaceholderWidget
        title={failed}
        image={FileText}
        action={createTryAgainAction(() => void load())}
        secondaryAction={isOffline ? undefined : openInBrowser}
      />
    )
  }
  return (
    <>
      <div className={styles.place}>
        {!isShown && <CenteredLoadingSpinner />}
        {status === 'ready' && (
          <iframe
            className={styles.page}
            data-shown={isShown}
            title={title}
            src={url}
            sandbox="allow-popups allow-popups-to-escape-sandbox allow-scripts allow-same-origin"
            onLoad={() => setIsShown(true)}
          />
        )}
      </div>
      {status === 'ready' && (
        <Button className={styles.open} onClick={openInBrowser.onTap}>
          {openInBrowser.label}
        </Button>
      )}
    </>
  )
}
