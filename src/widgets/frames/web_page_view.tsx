import { FileText } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { fetchPatiently } from '../../cloud/patient_fetch'
import { AppLogger } from '../../diagnostics/app_logger'
import { LoadingView, PlaceholderWidget, tryAgain } from '../states/state_views'
import styles from './web_page_view.module.css'

interface WebPageViewProps {
  readonly url: string
  readonly title: string
  /** What didn't load, in a few words. */
  readonly failed: string
}

/** A page of the maker's, to be read within the app. */
export function WebPageView({ url, title, failed }: WebPageViewProps) {
  const [state, setState] = useState<'loading' | 'there' | 'shown' | 'failed'>('loading')
  /** A frame doesn't tell whether its page came; a question beforehand does. */
  const load = useCallback(() => {
    setState('loading')
    fetchPatiently(url, { mode: 'no-cors' }, async () => {}, { about: url, isQuestion: true }).then(
      () => setState('there'),
      error => {
        AppLogger.e(`Failed to load '${url}'`, error)
        setState('failed')
      },
    )
  }, [url])
  useEffect(load, [load])
  if (state === 'failed') {
    return <PlaceholderWidget title={failed} image={FileText} action={tryAgain(load)} />
  }
  return (
    <div className={styles.place}>
      {state !== 'shown' && <LoadingView />}
      {state !== 'loading' && (
        <iframe
          className={styles.page}
          data-shown={state === 'shown'}
          title={title}
          src={url}
          sandbox="allow-popups allow-popups-to-escape-sandbox allow-scripts allow-same-origin"
          onLoad={() => setState('shown')}
        />
      )}
    </div>
  )
}
