import { useRef } from 'react'
import styles from './mockable_image_widget.module.css'
import type { ImageLoadingState } from './use_network_image'

const mostRetries = 3

/** Overlay with the loading state of an image, for debugging. Enabled by a flag. */
export function ImageDebugOverlay({
  source,
  picture,
}: {
  readonly source: string
  readonly picture: ImageLoadingState
}) {
  const builds = useRef(0)
  builds.current++
  const kind = source.startsWith('http') ? 'network' : source.startsWith('assets/') ? 'asset' : 'file'
  const shortSource = source.length > 12 ? `…${source.slice(-12)}` : source
  return (
    <div className={styles.debug} data-kind={kind}>
      <b data-spent={picture.retries >= mostRetries}>{`Retry :${picture.retries}/${mostRetries}`}</b>
      <span>{`Source :${shortSource}`}</span>
      <span>{`Build count :${builds.current}`}</span>
      <span>{`Error :${picture.status === 'failed' ? (picture.error ?? '-') : '-'}`}</span>
    </div>
  )
}
