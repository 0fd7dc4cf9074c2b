import { useEffect } from 'react'
import type { MediaBatchOperation } from '../../domain/gallery/media_batch_operation'
import { AppFailure } from '../../kernel/failure'
import type { DialogProps, Feedback } from '../../kernel/feedback'
import { useObservableValue } from '../../kernel/state'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { DialogTextButton, PlainDialog } from '../../widgets/frames/dialog_frames'
import { bulkMediaActionTexts as texts } from './bulk_media_action_texts'
import styles from './operation_progress.module.css'

interface Processing {
  readonly title: string
  readonly operation: MediaBatchOperation
  /** Resolves when the operation has ended. Never rejects, even if the operation fails. */
  readonly ended: Promise<unknown>
}

/** Shows the progress of an operation on many photos, with a button to cancel it. */
function GalleryProcessingPage({ argument: { title, operation, ended }, close }: DialogProps<Processing>) {
  const { processed, total, isCancelled } = useObservableValue(operation.status)
  useEffect(() => void ended.then(() => close()), [ended, close])
  return (
    <PlainDialog
      title={title}
      actions={
        <DialogTextButton label={texts.actionStop} isDisabled={isCancelled} onPressed={() => operation.cancel()} />
      }
    >
      <progress className={styles.progress} value={processed} max={total} aria-label={title} />
      <p className={styles.counter} aria-live="polite">
        {texts.counter(processed, total)}
      </p>
      {isCancelled ? texts.stopping : texts.galleryProcessingMessage}
    </PlainDialog>
  )
}

const progressDelayMs = 300

/** Shows the progress until the operation ends. Resolves to the failure that ended it, if any. */
export async function showBatchOperationProgress(
  feedback: Feedback,
  title: string,
  operation: MediaBatchOperation,
  work: Promise<void>,
): Promise<AppFailure | undefined> {
  const ended = work.then(
    () => undefined,
    error => AppFailure.from(error),
  )
  const isShort = await waitForResultOrTimeout(
    ended.then(() => true),
    progressDelayMs,
  )
  if (!isShort) await feedback.dialog(GalleryProcessingPage, { title, operation, ended }, { isClosable: false })
  return ended
}
