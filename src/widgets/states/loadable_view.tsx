import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { Loadable } from '../../kernel/state'
import centered from '../../theme/centered_message.module.css'
import text from '../../theme/text.module.css'
import type { IconComponent } from '../icons/icon'
import { Button } from '../touch/button'
import { ignoreFirstTaps, ignoreTapsAfterwards } from './ignore_first_taps'
import styles from './loadable_view.module.css'
import { outdatedDataTexts as texts } from './outdated_data_texts'
import { createTryAgainAction, PlaceholderWidget, useIsOffline } from './placeholders_and_shimmering_skeletons'

interface LoadableViewProps<T> {
  readonly value: Loadable<T>
  /** Shown while loading, if that takes longer than a moment. */
  readonly skeleton: ReactNode
  /** Title of the error: "Your cards didn’t load". */
  readonly failed: string
  readonly failedIcon?: IconComponent
  readonly onRetry: () => void
  readonly children: (data: T) => ReactNode
}

/**
 * Content with states for loading and errors. Existing data stays visible during a reload, and also if the reload
 * fails.
 */
export function LoadableView<T>(props: LoadableViewProps<T>) {
  const { value, skeleton, failed, failedIcon, onRetry, children } = props
  const { data, status } = value
  if (data !== undefined) {
    return (
      <>
        {status === 'failed' && <OutdatedDataBar failed={failed} onRetry={onRetry} />}
        {children(data)}
      </>
    )
  }
  if (status === 'failed') {
    const action = createTryAgainAction(onRetry)
    return <PlaceholderWidget title={failed} image={failedIcon} action={action} />
  }
  return (
    <div className={styles.waiting} role="progressbar" aria-label={commonTexts.loading}>
      {skeleton}
    </div>
  )
}

/** Bar above data that couldn't be reloaded. Offline, it says that the data may be old instead of showing an error. */
export function OutdatedDataBar({ failed, onRetry }: Pick<LoadableViewProps<unknown>, 'failed' | 'onRetry'>) {
  return <ErrorBar message={useIsOffline() ? texts.oldData : `${failed}.`} onRetry={onRetry} />
}

interface ErrorBarProps {
  readonly message: string
  readonly onRetry: () => void
}

/** Error message above a list that still shows its previous data. */
export function ErrorBar({ message, onRetry }: ErrorBarProps) {
  const bar = useRef<HTMLDivElement>(null)
  const isNew = useRef(true)
  useLayoutEffect(() => {
    const element = bar.current
    // Nothing has moved under the finger if the page is still sliding in, or if the user returns to it.
    const isOpening = element?.closest('[data-enter]:not([data-enter="none"])')
    if (isNew.current && !isOpening) ignoreFirstTaps(element)
    isNew.current = false
    return ignoreTapsAfterwards(element)
  }, [])
  return (
    <div ref={bar} className={styles.bar} role="alert">
      <span className={text.bodyMedium}>{message}</span>
      <Button onClick={onRetry}>{commonTexts.actionTryAgain}</Button>
    </div>
  )
}

/** Error message for a part of a page that didn't load. */
export function CommonErrorWidget({ failed, onRetry }: Pick<LoadableViewProps<unknown>, 'failed' | 'onRetry'>) {
  return (
    <div ref={ignoreTapsAfterwards} className={centered.message} role="alert">
      <p className={text.bodyLarge}>{failed}.</p>
      <Button look="outlined" onClick={onRetry}>
        {commonTexts.actionTryAgain}
      </Button>
    </div>
  )
}
