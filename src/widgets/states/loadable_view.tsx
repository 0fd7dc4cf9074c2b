import type { ReactNode } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import type { Loadable } from '../../kernel/state'
import text from '../../theme/text.module.css'
import type { IconShape } from '../icons/icon'
import { Button } from '../touch/button'
import styles from './loadable_view.module.css'
import { stateTexts as texts } from './state_texts'
import { PlaceholderWidget, tryAgain, useIsOffline } from './state_views'
import { useRetryWhenBack } from './use_retry_when_back'

interface LoadableViewProps<T> {
  readonly value: Loadable<T>
  /** Blocks in the places of what comes. They show when it takes longer than a moment. */
  readonly skeleton: ReactNode
  /** What didn't load, in a few words: "Your cards didn’t load". */
  readonly failed: string
  readonly failedIcon?: IconShape
  readonly onRetry: () => void
  readonly children: (data: T) => ReactNode
}

/** Data on its way, there, or not there. What is known stays in sight while it is loaded anew, and when that fails. */
export function LoadableView<T>(props: LoadableViewProps<T>) {
  const { value, skeleton, failed, failedIcon, onRetry, children } = props
  const { data, status } = value
  if (data !== undefined) {
    return (
      <>
        {status === 'failed' && <OldDataBar failed={failed} onRetry={onRetry} />}
        {children(data)}
      </>
    )
  }
  if (status === 'failed') {
    const action = tryAgain(onRetry)
    return <PlaceholderWidget title={failed} image={failedIcon} action={action} />
  }
  return (
    <div className={styles.waiting} role="progressbar" aria-label={commonTexts.loading}>
      {skeleton}
    </div>
  )
}

/** Stands over what is known from before. Without a signal nothing has gone wrong. */
export function OldDataBar({ failed, onRetry }: Pick<LoadableViewProps<unknown>, 'failed' | 'onRetry'>) {
  return <ErrorBar message={useIsOffline() ? texts.oldData : `${failed}.`} onRetry={onRetry} />
}

interface ErrorBarProps {
  readonly message: string
  readonly onRetry: () => void
}

/** Stands over a list that has kept its data. */
export function ErrorBar({ message, onRetry }: ErrorBarProps) {
  useRetryWhenBack(onRetry)
  return (
    <div className={styles.bar} role="alert">
      <span className={text.bodyMedium}>{message}</span>
      <Button onClick={onRetry}>{commonTexts.actionTryAgain}</Button>
    </div>
  )
}

/** Stands in the place of one part of a page that didn't load. */
export function CommonErrorWidget({ failed, onRetry }: Pick<LoadableViewProps<unknown>, 'failed' | 'onRetry'>) {
  useRetryWhenBack(onRetry)
  return (
    <div className={styles.common} role="alert">
      <p className={text.bodyLarge}>{failed}.</p>
      <Button look="outlined" onClick={onRetry}>
        {commonTexts.actionTryAgain}
      </Button>
    </div>
  )
}
