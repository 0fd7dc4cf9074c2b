import type { ComponentProps } from 'react'
import text from '../../theme/text.module.css'
import { CenteredLoadingSpinner } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import styles from './video_player.module.css'

/** Shown while a video is loading or being converted, with an optional status text. */
export function VideoLoadingView({ children, ...rest }: ComponentProps<'div'>) {
  if (!children) return <CenteredLoadingSpinner />
  return (
    <div className={styles.failed} role="status" {...rest}>
      <div className={styles.ring}>
        <CenteredLoadingSpinner />
      </div>
      <span className={text.bodyMedium}>{children}</span>
    </div>
  )
}
