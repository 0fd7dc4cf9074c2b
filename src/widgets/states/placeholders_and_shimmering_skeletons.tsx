import type { ReactNode } from 'react'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import centered from '../../theme/centered_message.module.css'
import text from '../../theme/text.module.css'
import { Icon, type IconComponent } from '../icons/icon'
import { Button } from '../touch/button'
import { Spinner } from '../touch/spinner'
import { ignoreTapsAfterwards } from './ignore_first_taps'
import styles from './placeholders_and_shimmering_skeletons.module.css'

interface Action {
  readonly label: string
  readonly onTap: () => void
  /** Whether the action tries again what has failed. */
  readonly isRetry?: boolean
}

export const createTryAgainAction = (retry: () => void): Action => ({
  label: commonTexts.actionTryAgain,
  onTap: retry,
  isRetry: true,
})

interface PlaceholderWidgetProps {
  readonly title: string
  readonly message?: string | undefined
  readonly image?: IconComponent | undefined
  readonly action?: Action
  readonly secondaryAction?: Action | undefined
  /**
   * Whether title and message are also shown offline. By default, a message about the missing connection replaces them.
   */
  readonly ignoreConnectivity?: boolean
  /** Whether screen readers announce the placeholder when it appears. If `action` is a retry, they do anyway. */
  readonly isAlert?: boolean
}

/** Placeholder for content that doesn't exist yet or didn't load. Offline, says that there is no connection. */
export function PlaceholderWidget(props: PlaceholderWidgetProps) {
  const { title, message, image, action, secondaryAction, ignoreConnectivity = false, isAlert = false } = props
  const isOffline = useIsOffline() && !ignoreConnectivity
  const offlineMessage = action ? undefined : commonTexts.noInternetConnectionMessage
  const shownMessage = isOffline ? offlineMessage : message
  return (
    <div
      ref={action?.isRetry ? ignoreTapsAfterwards : null}
      className={centered.message}
      role={isAlert || action?.isRetry ? 'alert' : undefined}
    >
      {image && <Icon of={image} size={48} />}
      <h2 className={text.headlineSmall}>{isOffline ? commonTexts.noInternetConnectionTitle : title}</h2>
      {shownMessage && <p className={text.bodyMedium}>{shownMessage}</p>}
      {action && (
        <Button look="outlined" onClick={action.onTap}>
          {action.label}
        </Button>
      )}
      {secondaryAction && <Button onClick={secondaryAction.onTap}>{secondaryAction.label}</Button>}
    </div>
  )
}

export function CenteredLoadingSpinner() {
  return (
    <div className={styles.waiting} role="progressbar" aria-label={commonTexts.loading}>
      <Spinner size={40} className={styles.ring} isImmediate />
    </div>
  )
}

/** Shimmering skeleton. The children are plain blocks in the places of the content. */
export function ShaderProgressWidget({ children }: { children: ReactNode }) {
  return (
    <div className={styles.skeleton} aria-hidden="true">
      {children}
    </div>
  )
}

/** Skeleton of the gallery, until its first items have loaded. */
export function GalleryShaderProgressWidget({ crossAxisCount, rows = 8 }: { crossAxisCount: number; rows?: number }) {
  const tiles = Array.from({ length: crossAxisCount * rows }, (_, index) => index)
  return (
    <div
      className={`${styles.skeleton} ${styles.tiles}`}
      style={{ gridTemplateColumns: `repeat(${crossAxisCount}, 1fr)` }}
      role="progressbar"
      aria-label={commonTexts.loading}
    >
      {tiles.map(index => (
        <div key={index} />
      ))}
    </div>
  )
}

export const useIsOffline = (): boolean => !useObservableValue(useDependency(ConnectivityUseCase).networkStatus)
